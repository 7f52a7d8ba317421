// How much memory the process really takes.
#pragma once

#include <unistd.h>

#include <cstddef>
#include <fstream>

inline size_t GetResidentBytes() {
    size_t nTotal = 0, nResident = 0;
    std::ifstream("/proc/self/statm") >> nTotal >> nResident;
    return nResident * static_cast<size_t>(getpagesize());
}
