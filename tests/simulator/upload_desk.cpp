/*
 * Plays the receiving side of firmware, configuration and sound uploads and rebuilds the bytes
 * sent. The constructor binds the requests to handlers of a shared state, which run under its
 * mutex; Get takes the same mutex to copy a record out. The first step of an upload clears its
 * record, blocks add to it, and ends are counted. A wrong step is noted in strFault.
 */
#include "simulator/upload_desk.h"

#include "runtime/byte_reader.h"

CUploadDesk::CUploadDesk(CSimulatedDevice& device, const CUploadPlan& plan) {
    // No lock is needed yet, as no handler is registered before this.
    m_pState->plan = plan;
    // Each handler holds a copy of the shared_ptr, which keeps the state alive without the desk.
    const auto answerBy = [pState = m_pState](CFrames (State::*pHandler)(const CDeviceRequest&)) {
        return [pState, pHandler](const CDeviceRequest& request) {
            std::lock_guard lock(pState->mutex);
            return (*pState.*pHandler)(request);
        };
    };
    device.On(0xC7, answerBy(&State::OnFirmware));
    device.On({0xF3, 3}, answerBy(&State::OnImport));
    device.On(0xF2, answerBy(&State::OnSound));
    device.On("FileManager.uploadFile", answerBy(&State::OnSound));
}

CUploadedFile CUploadDesk::Get(CUploadedFile State::*pFile) const {
    std::lock_guard lock(m_pState->mutex);
    return *m_pState.*pFile;
}

CFrames CUploadDesk::State::OnFirmware(const CDeviceRequest& request) {
    if (request.Get8(24) == 1) {
        firmware = {};
        nFirmwareSize = request.Get32(28);
        if (request.GetHeader(10, 5) != "start") firmware.strFault = "no start";
        return FirmwareAnswer(plan.strFirmwareWelcome);
    }
    if (request.Get8(24) == 3) {
        // nBlocks is also the next number expected, from 0 on, and grows even when the number is
        // wrong.
        if (request.Get32(10) != firmware.nBlocks++) firmware.strFault = "a wrong block number";
        if (request.Get32(28) != nFirmwareSize) firmware.strFault = "another size";
        if (request.GetBody().empty() || request.GetBody().size() > 4096) firmware.strFault = "a wrong block size";
        firmware.strBytes += request.GetBody();
        return {};
    }
    // Whatever is neither a start nor a block lands here and counts as an end.
    ++firmware.nEnds;
    if (request.Get8(24) != 2 || request.GetHeader(10, 3) != "End") firmware.strFault = "no end";
    if (firmware.strBytes.size() != nFirmwareSize) firmware.strFault = "not the announced size";
    // One byte holds the rounded-down quotient plus one: 10000 and 8192 bytes both give 3, while
    // 1048576 gives 257, which wraps to 1.
    if (request.Get8(9) != static_cast<uint8_t>(nFirmwareSize / 4096 + 1)) firmware.strFault = "a wrong count of reads";
    CFrames answers;
    for (const uint8_t nPercent : plan.installing)
        answers.push_back(CDeviceFrame(0xBA).Set8(24, 2).Set8(26, nPercent));
    if (!plan.strFirmwareVerdict.empty()) answers.push_back(FirmwareAnswer(plan.strFirmwareVerdict));
    return answers;
}

CFrames CUploadDesk::State::OnImport(const CDeviceRequest& request) {
    const auto answer = [](uint8_t nState) { return CDeviceFrame(0xF3).Set8(8, 3).Set8(10, nState); };
    const uint8_t nStep = request.Get8(10);
    if (nStep == 1) configuration = {};
    // Checked after the clearing, so that a fault in the first step is kept.
    if (request.Get8(11) != (nStep == 1 ? 0 : 1)) configuration.strFault = "a wrong data flag";
    if (nStep == 1) return answer(plan.nImportWelcome);
    if (nStep == 3) {
        ++configuration.nEnds;
        return answer(plan.nImportResult);
    }
    const std::string& strBlock = request.GetBody();
    CByteReader block(strBlock.data(), strBlock.size());
    if (strBlock.size() != 1076 || block.U32At(4) != 1 || block.U32At(0) != block.U32At(40)) {
        configuration.strFault = "a wrong block";
        return {};
    }
    if (block.U32At(44) != configuration.nBlocks++) configuration.strFault = "a wrong block number";
    configuration.strName = block.TextAt(8, 32);
    // The data begin at 52, which leaves room for 1024 of the 1076 bytes; the length at 48 tells
    // how many of them count.
    configuration.strBytes += strBlock.substr(52, block.U32At(48));
    return {};
}

CFrames CUploadDesk::State::OnSound(const CDeviceRequest& request) {
    // The same upload comes in two forms: 0xF6 has its status in JSON and the frame in the tail,
    // the other has them in byte 14 and the body.
    const bool bF6 = request.GetCommand() == 0xF6;
    const std::string strStatus = request.GetJson()["params"]["Status"].Or("");
    const bool bFirst = bF6 ? strStatus == "Begin" : request.Get8(14) == 1;
    const bool bEnd = bF6 ? strStatus == "End" : request.Get8(14) == 2;
    const std::string& strFrame = bF6 ? request.m_strTail : request.GetBody();
    if (bFirst) sound = {};

    if (bEnd) {
        ++sound.nEnds;
        if (!strFrame.empty()) sound.strFault = "data with the end";
    } else if (strFrame.size() <= 32 || !strFrame.starts_with("QVAV\xF0") || strFrame.substr(26, 2) != "\x0E\x02") {
        sound.strFault = "no frame of A-law";
    } else {
        if (sound.nEnds > 0 || (sound.nBlocks == 0 && !bFirst)) sound.strFault = "a frame outside of an upload";
        ++sound.nBlocks;
        // Byte 22 tells how much follows the first 24 bytes before the samples; the cast keeps
        // values above 127 positive. With 4 there, a frame of 332 bytes gives 296 from offset 28
        // on, without the last 8.
        const size_t nStart = 24 + static_cast<uint8_t>(strFrame[22]);
        sound.strBytes += strFrame.substr(nStart, strFrame.size() - 8 - nStart);
    }
    return bF6 ? F6Reply(R"({"result":true})")(request) : CFrames(CDeviceFrame(0xF2));
}
