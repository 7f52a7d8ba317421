// The library's log: one line for each message, to the debugger output and to "QVNETSDK_LOG.txt" in the current
// directory, as the application has switched them on. No line carries a password.
#pragma once

// Texts from devices are arguments, never part of the format. Messages are cut at 511 characters.
void WriteLog(const char* szFormat, ...) __attribute__((format(printf, 1, 2)));

// Closes the log file; the next line opens it again.
void CloseLogFile();
