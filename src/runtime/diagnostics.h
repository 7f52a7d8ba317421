// Where lines for a developer's eyes go: one replaceable sink, the standard error by default.
//
// An application's standard output is its own, so nothing of the library is ever printed there.
#pragma once

#include <functional>
#include <string_view>

// A diagnostic line. Silent unless the environment has QVNET_DEBUG=1. Texts from outside are arguments, never part of
// the format; passwords, session words, frames and JSON texts don't belong here.
void DebugLine(const char* szFormat, ...) __attribute__((format(printf, 1, 2)));

// Hands a finished line to the sink whatever the environment says: for what the application itself has switched on.
void DebugOutput(std::string_view strLine);

// Replaces the sink; an empty one brings the standard error back. A test's sink also receives the lines of DebugLine.
void SetDiagnosticSink(std::function<void(std::string_view)> sink);
