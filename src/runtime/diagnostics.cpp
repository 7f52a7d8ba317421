/*
 * Formats diagnostic lines and hands them to a replaceable sink kept behind a mutex, or to the
 * standard error while none is set.
 */
#include "runtime/diagnostics.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <mutex>

namespace {

using Sink = std::function<void(std::string_view)>;

struct SinkHolder {
    std::mutex mutex;
    std::shared_ptr<const Sink> sink;
};

SinkHolder& Holder() {
    // Left undestroyed on purpose of order: objects destroyed at exit can still write lines.
    static auto* const holder = new SinkHolder;
    return *holder;
}

std::shared_ptr<const Sink> CurrentSink() {
    // The copied pointer keeps the sink alive while it runs outside the lock, so a sink may itself
    // call SetDiagnosticSink.
    std::lock_guard lock(Holder().mutex);
    return Holder().sink;
}

bool IsDebugging() {
    static const bool bDebugging = [] {
        const char* szValue = std::getenv("QVNET_DEBUG");
        return szValue && std::strcmp(szValue, "1") == 0;
    }();
    return bDebugging;
}

}  // namespace

void SetDiagnosticSink(std::function<void(std::string_view)> sink) {
    std::lock_guard lock(Holder().mutex);
    Holder().sink = sink ? std::make_shared<const Sink>(std::move(sink)) : nullptr;
}

void DebugOutput(std::string_view strLine) {
    if (const auto sink = CurrentSink()) {
        (*sink)(strLine);
    } else {
        std::fwrite(strLine.data(), 1, strLine.size(), stderr);
    }
}

void DebugLine(const char* szFormat, ...) {
    if (!IsDebugging() && !CurrentSink()) return;
    char szLine[1024];
    va_list args;
    va_start(args, szFormat);
    // A longer text is cut to 1023 characters and the terminating zero.
    std::vsnprintf(szLine, sizeof(szLine), szFormat, args);
    va_end(args);
    DebugOutput(szLine);
}
