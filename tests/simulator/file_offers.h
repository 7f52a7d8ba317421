// The simulated device gives files: its configuration, one by its name, and what it keeps of its analytics alarms.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "simulator/simulated_device.h"

// --- The configuration

// The answer to the request, the blocks, and the end.
CFrames MakeExport(const std::string& strFile);
// All of that in one piece.
void OfferExport(CSimulatedDevice& device, const std::string& strFile);

// --- A file by its name, over F6. Other names are refused.

void OfferFile(CSimulatedDevice& device, const std::string& strName, const std::string& strFile);

// --- Analytics records

// Record i has the id 1000 + i, and a time i seconds after 2024-05-06 07:00:00.
std::string MakeAnalyticsRecord(uint32_t i, size_t nSize);
// In pages of 32. A page begins behind the time or the id that is asked for.
void OfferAnalyticsRecords(CSimulatedDevice& device, uint32_t nRecords, size_t nSize);

// --- The files of an alarm

struct COfferedAlarmFile {
    uint8_t nKind;     // 2 recording, 1 picture, 0 second picture
    uint8_t nChannel;  // from 0
    std::string strBytes;
};
using COfferedAlarmFiles = std::vector<COfferedAlarmFile>;

// What a device with "NewFs" sends: the last piece of each file has state 1, and an empty one with state 2 follows all.
CFrames MakeAlarmFrames(const COfferedAlarmFiles& files, size_t nPiece = 8192);
// In both ways: all at once, or named and then played back, each with the end marker on its last piece.
void OfferAlarmFiles(CSimulatedDevice& device, const COfferedAlarmFiles& files, size_t nPiece = 8192);
