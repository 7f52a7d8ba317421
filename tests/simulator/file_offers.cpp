#include "simulator/file_offers.h"

#include <algorithm>

#include "runtime/byte_writer.h"

namespace {

constexpr uint32_t kFirstTime = 24U << 26 | 5 << 22 | 6 << 17 | 7 << 12;
constexpr uint32_t kFirstId = 1000;

std::string ToText(const CByteWriter& writer) {
    return {writer.GetData().begin(), writer.GetData().end()};
}

}  // namespace

CFrames MakeExport(const std::string& strFile) {
    CFrames frames = CDeviceFrame(0xF3).Set8(8, 2).Set8(10, 1);
    for (size_t nOffset = 0; nOffset < strFile.size(); nOffset += 1024) {
        const std::string strData = strFile.substr(nOffset, 1024);
        CByteWriter block;
        block.Zeros(1076);
        CFieldWriter fields = block.Fields();
        fields.U32At(0, static_cast<uint32_t>(strFile.size()));
        fields.U16At(4, 1);
        fields.TextAt(8, 32, "config");
        fields.U32At(40, static_cast<uint32_t>(strFile.size()));
        fields.U32At(44, static_cast<uint32_t>(nOffset / 1024));
        fields.U32At(48, static_cast<uint32_t>(strData.size()));
        fields.TextAt(52, 1024, strData);
        frames.push_back(CDeviceFrame(0xF3, ToText(block)).Set8(8, 2).Set8(10, 2));
    }
    frames.push_back(CDeviceFrame(0xF3).Set8(8, 255));
    return frames;
}

void OfferExport(CSimulatedDevice& device, const std::string& strFile) {
    device.On({0xF3, 2}, [=](const CDeviceRequest&) { return MakeExport(strFile); });
    device.On({0xF3, 4}, [](const CDeviceRequest&) { return CFrames(); });
}

void OfferFile(CSimulatedDevice& device, const std::string& strName, const std::string& strFile) {
    device.On("FileManager.downloadFile", [=](const CDeviceRequest& call) {
        const bool bKnown = call.GetJson()["params"]["fileName"].Or("") == strName;
        return (bKnown ? F6Reply(R"({"result":true})", strFile) : F6Reply(R"({"result":false})"))(call);
    });
}

std::string MakeAnalyticsRecord(uint32_t i, size_t nSize) {
    CByteWriter record;
    record.U32(static_cast<uint32_t>(nSize));
    record.U32(kFirstId + i);
    record.U32(kFirstTime | i / 60 << 6 | i % 60);
    return ToText(record) + MakeStreamBody(i, nSize - record.GetSize());
}

void OfferAnalyticsRecords(CSimulatedDevice& device, uint32_t nRecords, size_t nSize) {
    device.On({0xA5, 7}, [=](const CDeviceRequest& request) {
        uint32_t nFirst = 0;
        if (request.Get8(18) != 0) {
            if (request.Get32(9) >= kFirstId) nFirst = request.Get32(9) - kFirstId + 1;
        } else if (request.Get8(13) == 7) {
            nFirst = request.Get8(14) * 60U + request.Get8(15) + 1;
        }
        std::string strPage;
        for (uint32_t i = nFirst; i < std::min(nRecords, nFirst + 32); ++i)
            strPage += MakeAnalyticsRecord(i, nSize);
        return CDeviceFrame(0xB6, strPage);
    });
}

CFrames MakeAlarmFrames(const COfferedAlarmFiles& files, size_t nPiece) {
    size_t nTotal = 0;
    for (const COfferedAlarmFile& file : files)
        nTotal += file.strBytes.size();
    CDeviceFrame frame(0xD3);
    frame.Set32(8, static_cast<uint32_t>(nTotal));
    CFrames frames;
    for (const auto& [nKind, nChannel, strBytes] : files) {
        frame.Set8(18, nKind).Set8(19, nChannel + 1);
        for (size_t nOffset = 0; nOffset < strBytes.size(); nOffset += nPiece) {
            frame.Set8(21, nOffset + nPiece >= strBytes.size() ? 1 : 0);
            frames.push_back(frame.SetBody(strBytes.substr(nOffset, nPiece)));
        }
    }
    frames.push_back(frame.Set8(21, 2).SetBody(""));
    return frames;
}

// A file is known by its "disk", which is its place in the list.
void OfferAlarmFiles(CSimulatedDevice& device, const COfferedAlarmFiles& files, size_t nPiece) {
    device.On(0xD3, [=](const CDeviceRequest& request) {
        return request.Get8(17) == 0 ? MakeAlarmFrames(files, nPiece) : CFrames();
    });
    device.On({0xA5, 7}, [=](const CDeviceRequest& request) {
        constexpr uint8_t kEntryKinds[] = {2, 3, 1};
        CByteWriter entries;
        for (size_t i = 0; i < files.size() && request.Get8(27) == 0; ++i) {
            entries.U32(0);
            entries.U32(kFirstTime);
            entries.U8(files[i].nChannel);
            entries.U8(kEntryKinds[files[i].nKind]);
            entries.U16(static_cast<uint16_t>(i));
        }
        return CDeviceFrame(0xB6, ToText(entries));
    });
    device.On(0xCB, [=](const CDeviceRequest& request) {
        const std::string& strBytes = files.at(request.Get8(16)).strBytes;
        CFrames frames;
        for (size_t nOffset = 0; nOffset < strBytes.size(); nOffset += nPiece)
            frames.push_back(CDeviceFrame(0xBB, strBytes.substr(nOffset, nPiece)).Set8(8, request.Get8(8)));
        frames.back().Set32(15, 21);
        return frames;
    });
}
