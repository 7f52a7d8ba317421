// What the benchmarks measure with: the clock, and a look at their own process.
#pragma once

#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <cstddef>
#include <filesystem>
#include <fstream>

using Clock = std::chrono::steady_clock;

inline double Seconds(Clock::time_point start) {
    return std::chrono::duration<double>(Clock::now() - start).count();
}

// User and system time of all threads of this process together, so it can grow faster than the
// clock. Devices in a process of their own aren't included.
inline double GetProcessorSeconds() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return static_cast<double>(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
           static_cast<double>(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
}

inline size_t GetResidentBytes() {
    size_t nTotal = 0;
    size_t nResident = 0;
    // Both numbers are in pages, and the second is the resident part. They stay 0 if the file
    // can't be read.
    std::ifstream("/proc/self/statm") >> nTotal >> nResident;
    return nResident * static_cast<size_t>(getpagesize());
}

// The directory has one entry for each thread, the calling one included.
inline ptrdiff_t CountThreads() {
    return std::distance(std::filesystem::directory_iterator("/proc/self/task"), std::filesystem::directory_iterator());
}
