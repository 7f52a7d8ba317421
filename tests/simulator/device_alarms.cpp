/*
 * Gives a simulated device recognizable alarm settings and answers the commands that read and
 * write them. The constructor fills the configuration blocks for the chosen form, sets the first
 * states of the switches and registers its handlers. Blocks live in the device; m_filled remembers
 * which places were filled, and GetBlocks uses these as keys to fetch what stands there now. The
 * switches live here, under a mutex shared by GetSwitches and the handler.
 */
#include "simulator/device_alarms.h"

#include <algorithm>

namespace {

constexpr size_t kSwitches = 20;
constexpr char kUnchanged = 2;

}  // namespace

CDeviceAlarms::CDeviceAlarms(CSimulatedDevice& device, EForm eForm)
    : m_device(device), m_strSwitches(kSwitches, kUnchanged) {
    const CDeviceSettings& settings = device.GetSettings();
    if (eForm == kOld) {
        Fill(7, settings.nAlarmInputs * size_t{56});
        Fill(6, settings.nChannels * size_t{112});
    } else {
        FillBlocks(eForm == kWide);
    }
    // With four inputs the states become 0, 1, 0, 1, followed by sixteen times 2; inputs beyond
    // the twentieth get no switch.
    for (size_t i = 0; i < std::min<size_t>(settings.nAlarmInputs, kSwitches); ++i)
        m_strSwitches[i] = static_cast<char>(i % 2);

    for (const int nOperation : {0, 2})
        device.On({0x23, nOperation}, [this](const CDeviceRequest& request) { return AnswerSwitches(request); });
    device.On({0xC1, 7}, [&device](CDeviceRequest request) {
        const std::string strNew = request.GetBody();
        // The new bytes are laid over the start of the present block. With four inputs the old
        // block has 224 bytes, and a write of 56 replaces the first record and keeps the other 168
        // bytes.
        request.SetBody(device.GetConfig(7).replace(0, strNew.size(), strNew));
        return device.AnswerItself(request);
    });
}

CDeviceAlarms::Blocks CDeviceAlarms::GetBlocks() const {
    // The copy supplies the places; its contents are then replaced by what the device holds now.
    Blocks blocks = m_filled;
    for (auto& [place, strBlock] : blocks)
        strBlock = m_device.GetConfig(place.first, place.second);
    return blocks;
}

std::string CDeviceAlarms::GetSwitches() const {
    std::lock_guard lock(m_mutex);
    return m_strSwitches;
}

void CDeviceAlarms::FillBlocks(bool bWide) {
    const uint32_t nInputs = m_device.GetSettings().nAlarmInputs;
    const uint32_t nChannels = m_device.GetSettings().nChannels;
    const size_t nRecord = bWide ? 380 : 252;  // with one word before the handler
    Fill(243, nInputs * (nRecord + 4));
    Fill(244, nInputs * (nRecord + 4));
    Fill(246, nChannels * (nRecord + 132));
    Fill(247, nChannels * (nRecord + 4));
    Fill(248, nChannels * nRecord);
    for (const int nType : {249, 250, 252, 259})
        Fill(nType, nRecord);
    for (const int nType : {251, 256})
        Fill(nType, nRecord + 4);
    for (const int nType : {257, 258})
        Fill(nType, size_t{16} * 380);
    Fill(260, 4 * nRecord);
    for (uint32_t i = 0; i < 8; ++i)
        Fill(245, 3112, i);

    for (const uint32_t nKind : {2, 3})
        FillSheets(nKind, nInputs);
    for (const uint32_t nKind : {4, 5, 6})
        FillSheets(nKind, nChannels);
    for (const uint32_t nKind : {14, 15})
        FillSheets(nKind, std::min(nChannels, 16U));
    FillSheets(11, 8);
}

// The pattern repeats after a prime number of bytes, so that no two records are alike.
void CDeviceAlarms::Fill(int nType, size_t nSize, uint32_t nParameter) {
    std::string strBlock(nSize, '\0');
    // Adding 1 keeps the bytes between 1 and 251, so a filled block has no zero byte. The number
    // of places filled before shifts the start: the first block begins with 1, the second with 8.
    for (size_t i = 0; i < nSize; ++i)
        strBlock[i] = static_cast<char>((i + 7 * m_filled.size()) % 251 + 1);
    m_device.SetConfig(nType, strBlock, nParameter);
    m_filled[{nType, nParameter}] = strBlock;
}

// Sheets count from 1 in the low half of the parameter and have their kind in the high half: the
// first of kind 2 is 0x20001.
void CDeviceAlarms::FillSheets(uint32_t nKind, uint32_t nSheets) {
    for (uint32_t i = 0; i < nSheets; ++i)
        Fill(125, 1180, SheetOf(nKind, i));
}

// Operation 0 reads, 2 writes.
CFrames CDeviceAlarms::AnswerSwitches(const CDeviceRequest& request) {
    std::lock_guard lock(m_mutex);
    CDeviceFrame answer(0xE3);
    answer.Set8(8, request.Get8(8));
    // A read returns all 20 states; the answer to a write only repeats the operation.
    if (request.Get8(8) == 0) return answer.SetHeader(12, m_strSwitches);
    const std::string strStates = request.GetHeader(12, kSwitches);
    for (size_t i = 0; i < kSwitches; ++i)
        if (strStates[i] != kUnchanged) m_strSwitches[i] = strStates[i];
    return answer;
}
