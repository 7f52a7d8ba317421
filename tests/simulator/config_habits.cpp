#include "simulator/config_habits.h"

#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

#include "runtime/text.h"

namespace {

std::vector<std::string> Split(std::string_view strText, std::string_view strSeparator) {
    std::vector<std::string> pieces;
    for (std::string_view strPiece; SplitAtSeparator(strText, strSeparator, strPiece, strText);)
        pieces.emplace_back(strPiece);
    return pieces;
}

std::string MergeRecords(const std::string& strOld, const std::string& strNew) {
    std::vector<std::string> records = Split(strOld, "&&");
    for (const std::string& strRecord : Split(strNew, "&&")) {
        const auto it = std::ranges::find(records, TextToInt(strRecord), TextToInt);
        (it == records.end() ? records.emplace_back() : *it) = strRecord;
    }
    std::string strText;
    for (const std::string& strRecord : records)
        strText += (strText.empty() ? "" : "&&") + strRecord;
    return strText;
}

std::string KeepReadOnlyLines(const std::string& strOld, const std::string& strNew) {
    std::string strKept;
    for (const std::string& strLine : Split(strOld, "\r\n"))
        for (const char* szKey : {"TypeMask:", "iAccessStat:", "szDevIP:", "szSubNetMask:", "szGateWay:"})
            if (strLine.starts_with(szKey)) strKept += strLine + "\r\n";
    return strKept + strNew;
}

void MergeWrites(CSimulatedDevice& device, int nType, uint8_t nParameter,
                 std::string (*pMerge)(const std::string&, const std::string&)) {
    const auto isWrite = [=](const CDeviceRequest& request) {
        return request.GetCommand() == 0xC1 && request.Get8(16) == nType && request.Get8(24) == nParameter;
    };
    device.On(isWrite, [=, &device](CDeviceRequest request) {
        request.SetBody(pMerge(device.GetConfig(nType, nParameter), request.GetBody()));
        return device.AnswerItself(request);
    });
}

}  // namespace

CConfigHabits::CConfigHabits(CSimulatedDevice& device) {
    device.On({0xC1, 34}, [&device](const CDeviceRequest& request) {
        device.SetConfig(34, request.GetBody(), request.Get8(17) + 1U);
        return CFrames(CDeviceFrame(0xC1).Set8(16, 34).Set8(17, request.Get8(17)));
    });
    MergeWrites(device, 29, 0, MergeRecords);
    MergeWrites(device, 131, 1, KeepReadOnlyLines);
}

CFixedChannelNames::CFixedChannelNames(CSimulatedDevice& device, std::string strFields) {
    m_pFields->strBytes = std::move(strFields);
    device.On(0xA8, [pFields = m_pFields](const CDeviceRequest& request) {
        std::lock_guard lock(pFields->mutex);
        return request.Get8(8) == 0 ? CFrames(CDeviceFrame(0xB8, pFields->strBytes)) : CFrames();
    });
    device.On(0xC6, [pFields = m_pFields](const CDeviceRequest& request) {
        std::lock_guard lock(pFields->mutex);
        pFields->strBytes = request.GetBody();
        return CFrames();
    });
}

std::string CFixedChannelNames::GetFields() const {
    std::lock_guard lock(m_pFields->mutex);
    return m_pFields->strBytes;
}
