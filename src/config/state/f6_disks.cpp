#include "config/state/f6_disks.h"

#include <algorithm>
#include <iterator>
#include <memory>

#include "device/requests/f6_message_calls.h"
#include "device/requests/login_caps.h"
#include "f6/storage.h"

namespace {

template <class Message>
uint32_t Ask(const CDeviceQuery& query, const char* szMethod, const typename Message::Input* pInput,
             typename Message::Output& output) {
    Message message;
    message.m_pInput = pInput;
    return CallF6(query.nLoginID, message, szMethod, output, -1, query.nWaitMs);
}

// The device's number for a storage device or a directory, by its name. Some devices give numbers that look negative,
// which is how others report errors.
template <class Message>
uint32_t AskHandle(const CDeviceQuery& query, const char* szMethod, const char* szName, int32_t& nHandle) {
    constexpr int32_t kLowestError = -9999;
    Message message;
    message.m_pInput = szName;
    const uint32_t nError = CallF6(query.nLoginID, message, szMethod, nHandle, -1, query.nWaitMs);
    if (nError != kSuccess) nHandle = message.m_nResult;
    if (nHandle > 0 || nHandle < kLowestError) return kSuccess;
    return nError != kSuccess ? nError : QVNET_ERROR_FAILED;
}

// Bytes; kilobytes for a camera.
uint32_t MakeSize(uint64_t nBytes, bool bCamera) {
    constexpr uint64_t kKilobyte = 1024;
    return static_cast<uint32_t>(std::min<uint64_t>(bCamera ? nBytes / kKilobyte : nBytes, UINT32_MAX));
}

uint32_t AskPartition(const CDeviceQuery& query, const STORAGE_PARTITION_INFO& partition, QVNET_DISK_ENTRY& entry) {
    const bool bCamera = query.device->GetInfo(kInfoChannelCount) == 1;
    int32_t nDirectory = 0;
    uint64_t nTotal = 0;
    uint64_t nFree = 0;
    uint32_t nResult = AskHandle<CF6JsonGetDirectory>(query, "storage.getDirectory", partition.szMountOn, nDirectory);
    if (nResult == kSuccess) {
        nResult = Ask<CF6JsonDiskTotalSpace>(query, "workDirectory.getTotalSpace", &nDirectory, nTotal);
    }
    if (nResult == kSuccess) {
        nResult = Ask<CF6JsonDiskFreeSpace>(query, "workDirectory.getFreeSpace", &nDirectory, nFree);
    }
    entry.dwVolume = MakeSize(nTotal, bCamera);
    entry.dwFreeSpace = MakeSize(nFree, bCamera);
    // A disk that the field can't hold would look empty: it is told as the largest that fits, and is as full.
    if (entry.dwVolume == UINT32_MAX) {
        const double fFree = static_cast<double>(nFree) / static_cast<double>(nTotal);
        entry.dwFreeSpace = static_cast<uint32_t>(std::min(fFree, 1.0) * UINT32_MAX);
    }
    entry.byStatus = static_cast<uint8_t>(partition.nStatus);
    return nResult;
}

uint32_t AskDevice(const CDeviceQuery& query, const char* szName, STORAGE_DEVICE_INFO& info) {
    int32_t nDevice = 0;
    const uint32_t nResult = AskHandle<CF6JsonGetDevice>(query, "storage.getDevice", szName, nDevice);
    if (nResult != kSuccess) return nResult;
    return Ask<CF6JsonStorageDeviceInfo>(query, "devStorage.getDeviceInfo", &nDevice, info);
}

uint32_t AddDevice(const CDeviceQuery& query, const char* szName, QVNET_DISK_STATE& state) {
    const auto info = std::make_unique<STORAGE_DEVICE_INFO>();
    uint32_t nResult = AskDevice(query, szName, *info);
    for (int32_t i = 0; i < info->nPartitions && nResult == kSuccess; ++i) {
        if (state.dwDiskNum >= std::size(state.stDisk)) break;
        QVNET_DISK_ENTRY entry{};
        nResult = AskPartition(query, info->partition[i], entry);
        if (nResult == kSuccess) state.stDisk[state.dwDiskNum++] = entry;
    }
    return nResult;
}

}  // namespace

uint32_t QueryF6Disks(const CDeviceQuery& query, QVNET_DISK_STATE& state) {
    const auto names = std::make_unique<STORAGE_DEVICE_NAMES>();
    uint32_t nResult = Ask<CF6JsonStorageGetDeviceNames>(query, "storage.getDeviceNames", nullptr, *names);
    for (int32_t i = 0; i < names->nCount && nResult == kSuccess; ++i)
        nResult = AddDevice(query, names->szName[i], state);
    return nResult == kSuccess ? kSuccess : QVNET_ERROR_FAILED;
}

uint32_t QueryF6Partitions(const CDeviceQuery& query, std::vector<int32_t>& partitions) {
    const auto names = std::make_unique<STORAGE_DEVICE_NAMES>();
    const auto info = std::make_unique<STORAGE_DEVICE_INFO>();
    uint32_t nResult = Ask<CF6JsonStorageGetDeviceNames>(query, "storage.getDeviceNames", nullptr, *names);
    for (int32_t i = 0; i < names->nCount && nResult == kSuccess; ++i) {
        nResult = AskDevice(query, names->szName[i], *info);
        partitions.push_back(info->nPartitions);
    }
    return nResult;
}

uint32_t QueryStorageHealth(const CDeviceQuery& query) {
    if (!SpeaksF6(query.nLoginID, *query.device)) return QVNET_ERROR_NO_F6;
    if (query.buffer.size() != sizeof(QVNET_STORAGE_COLLECT)) return QVNET_ERROR_PARAMETER;
    // With its 18 megabytes it is read in place.
    auto& list = *reinterpret_cast<QVNET_STORAGE_COLLECT*>(query.buffer.data());
    if (Ask<CF6JsonStorageList>(query, "devStorage.factory.getCollect", nullptr, list) != kSuccess) {
        return QVNET_ERROR_FAILED;
    }
    for (STORAGE_DISK_ENTRY& disk : std::span(list.stDisk).first(list.dwCount)) {
        CF6JsonStorageSmart message;
        message.m_pInput = disk.szName;
        size_t nLength = 0;
        CallF6(query.nLoginID, message, "devStorage.getSmartValue",
               {reinterpret_cast<uint8_t*>(disk.stSmart), sizeof(disk.stSmart)}, nLength, -1, query.nWaitMs);
        disk.dwSmartCount = static_cast<uint32_t>(nLength / sizeof(disk.stSmart[0]));
    }
    *query.pnReturned = sizeof(list);
    return kSuccess;
}
