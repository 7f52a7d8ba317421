// What a converter of the device configuration is called with, and how it reaches the blocks of the device.
//
//     std::vector<uint8_t> block;
//     if (const uint32_t nError = call.QueryBlock({127}, CBlockLength::Records(180, 32), block)) return nError;
//
// Calls that change something hold the login's configuration lock from their first question to their last write: what
// another thread changes at the same time is neither lost nor mixed in.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "config/tables/block_table.h"
#include "device/endpoint/sdk_device_info.h"
#include "device/requests/answer_buffer.h"
#include "runtime/error_codes.h"

// A block of the device's configuration. Some types have several, mostly one for each channel.
struct CBlockPlace {
    int32_t nType;
    uint32_t nIndex = 0;
};

// The lengths that a block may have.
class CBlockLength {
  public:
    // One of these.
    constexpr CBlockLength(std::initializer_list<size_t> sizes) {
        for (const size_t nSize : sizes)
            m_sizes[m_nSizes++] = m_nMost = nSize;
    }
    // Whole records, at least one.
    static constexpr CBlockLength Records(size_t nRecord, size_t nMost) {
        CBlockLength length{nRecord * nMost};
        length.m_nRecord = nRecord;
        return length;
    }

    // The same behind a head of so many bytes, which may also come alone.
    constexpr CBlockLength Behind(size_t nHead) const {
        CBlockLength length = *this;
        length.m_nHead = length.m_nLeast = nHead;
        length.m_nMost += nHead;
        return length;
    }
    // The same, or no record at all.
    constexpr CBlockLength OrEmpty() const { return Behind(0); }

    constexpr size_t GetMost() const { return m_nMost; }
    constexpr bool Allows(size_t nSize) const {
        if (m_nRecord > 0) return nSize >= m_nLeast && nSize <= m_nMost && (nSize - m_nHead) % m_nRecord == 0;
        for (size_t i = 0; i < m_nSizes; ++i)
            if (m_sizes[i] == nSize) return true;
        return false;
    }

  private:
    size_t m_sizes[8] = {};  // ascending
    size_t m_nSizes = 0;
    size_t m_nRecord = 0;
    size_t m_nHead = 0;
    size_t m_nLeast = 1;
    size_t m_nMost = 0;
};

// What has come of asking for a block that is a text.
struct CTextBlock {
    uint32_t nResult = kSuccess;
    bool bAnswered = false;  // with at least one byte
    std::string strText;     // up to the first zero byte
};

struct CConfigCall {
    int32_t nLoginID = 0;
    int32_t nChannel = -1;  // as the application gave it; -1 for all
    uint32_t nFirst = 0;    // the channel, alarm input or entry of the first structure
    size_t nSize = 0;       // of what the application holds, where a command has structures of several sizes
    uint32_t nWaitMs = 0;   // for each answer
    AX_OS::CRefPtr<CSDKDeviceInfo> device;
    bool* pbInDoubt = nullptr;  // set when a block may be another one than was asked for
    // For a call that changes something: set when the device has paused. It isn't asked or told anything more then.
    bool* pbPaused = nullptr;

    bool HasRight(size_t nRight) const { return device->GetRights()[nRight] == 1; }
    // Up to protocol version 2, devices keep some settings in other blocks.
    bool IsOldDevice() const { return device->GetInfo(kInfoProtocolVersion) <= 2; }
    // The same call, for requests that have a wait of their own.
    CConfigCall Waiting(uint32_t nMs) const {
        CConfigCall call = *this;
        call.nWaitMs = nMs;
        return call;
    }

    // Each returns 0 or why it has failed: QVNET_ERROR_WRONG_ANSWER for a block of another length.
    uint32_t QueryBlock(CBlockPlace place, const CBlockLength& length, std::vector<uint8_t>& block) const;
    uint32_t QueryBlock(CBlockPlace place, std::string& strText) const;
    uint32_t SetupBlock(CBlockPlace place, std::span<const uint8_t> block) const;
    uint32_t SetupBlock(CBlockPlace place, std::string_view strText) const;

    // A longer answer is a failure.
    CTextBlock QueryText(CBlockPlace place, size_t nMost) const;
    // For a set that can do without the device's block: so many zeros when there is none to be had.
    std::vector<uint8_t> QueryBlockOr(CBlockPlace place, const CBlockLength& length, size_t nZeros) const;

  private:
    uint32_t Query(CBlockPlace place, CAnswerBuffer answer) const;
};

// Without a device when there is no such login.
CConfigCall MakeConfigCall(int32_t nLoginID, int32_t nChannel, uint32_t nWaitMs);
