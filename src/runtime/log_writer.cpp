#include "runtime/log_writer.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <ctime>
#include <mutex>
#include <string_view>

#include "runtime/data_center_ex.h"
#include "runtime/date_time.h"
#include "runtime/diagnostics.h"
#include "runtime/threads.h"

namespace {

constexpr char kLogFile[] = "QVNETSDK_LOG.txt";
constexpr uint32_t kMaxLines = 20000;
constexpr size_t kDebuggerSwitch = 1;
constexpr size_t kFileSwitch = 2;

struct LogFile {
    std::mutex mutex;
    std::FILE* pFile = nullptr;
    uint32_t nLines = 0;  // since the file was last emptied

    void Append(std::string_view strLine) {
        std::lock_guard lock(mutex);
        if (!pFile) pFile = std::fopen(kLogFile, "a+be");
        if (!pFile) return;
        std::fwrite(strLine.data(), 1, strLine.size(), pFile);
        std::fflush(pFile);
        if (++nLines < kMaxLines) return;
        std::fclose(pFile);
        pFile = std::fopen(kLogFile, "w+be");
        nLines = 0;
    }
    void Close() {
        std::lock_guard lock(mutex);
        if (pFile) std::fclose(pFile);
        pFile = nullptr;
    }
};

LogFile& File() {
    static auto* const pFile = new LogFile;
    return *pFile;
}

}  // namespace

void WriteLog(const char* szFormat, ...) {
    const auto& store = CSDKDataCenterEx::GetInstance();
    const bool bToDebugger = store.GetSwitch(kDebuggerSwitch) != 0;
    const bool bToFile = store.GetSwitch(kFileSwitch) != 0;
    if (!szFormat || (!bToDebugger && !bToFile)) return;

    char szMessage[512];
    va_list args;
    va_start(args, szFormat);
    std::vsnprintf(szMessage, sizeof(szMessage), szFormat, args);
    va_end(args);

    const std::tm now = TimeToLocalTm(std::time(nullptr));
    char szLine[1024];
    const int nLength = std::snprintf(
        szLine, sizeof(szLine), "[netsdk][%04d-%02d-%02d %02d:%02d:%02d][Thread %u] %s\r\n", now.tm_year + 1900,
        now.tm_mon + 1, now.tm_mday, now.tm_hour, now.tm_min, now.tm_sec, AX_OS::GetCurrentThreadNo(), szMessage);
    const std::string_view strLine(szLine, static_cast<size_t>(std::clamp(nLength, 0, 1023)));
    if (bToDebugger) DebugOutput(strLine);
    if (bToFile) File().Append(strLine);
}

void CloseLogFile() {
    File().Close();
}
