#include "simulator/disturbance.h"

#include <algorithm>

#include "simulator/device_memory.h"

namespace {

bool IsJson(const CDeviceFrame& frame) {
    return frame.GetCommand() == 0xF5 || frame.GetCommand() == 0xF6;
}

void Spoil(CJsonView from, CJsonRef to, const CDisturbance& disturbance, bool bRoot) {
    if ((from.IsObject() || from.IsArray()) && disturbance.bWrongLists && !bRoot) {
        to = 7;
    } else if (from.IsObject()) {
        to.SetObject();
        for (const std::string& strName : from.GetNames())
            Spoil(from[strName], to[strName], disturbance, false);
    } else if (from.IsArray()) {
        to.SetArray();
        for (size_t i = 0; i < from.GetSize(); ++i)
            Spoil(from[i], to.At(i), disturbance, false);
    } else if (from.IsString()) {
        if (disturbance.bWrongTypes) {
            to = 7;
        } else {
            to = disturbance.nTextSize != 0 ? std::string(disturbance.nTextSize, 'x') : from.Or("");
        }
    } else if (disturbance.bWrongTypes && (from.IsNumber() || from.IsBool())) {
        to = "seven";
    } else {
        to = from;
    }
}

// The settings stand beside "Request" in an F5 answer and under "params" in an F6 reply.
std::string SpoilJson(const std::string& strJson, bool bF6, const CDisturbance& disturbance) {
    CJson answer;
    if (!answer.Parse(strJson)) return strJson;
    CJson spoilt = answer;
    if (bF6) {
        Spoil(answer.View()["params"], spoilt["params"], disturbance, false);
    } else {
        Spoil(answer.View(), spoilt.Root(), disturbance, true);
        spoilt["Request"] = answer.View()["Request"];
    }
    return spoilt.ToText();
}

std::string Resize(std::string strBody, const CDisturbance& disturbance, char cFill) {
    if (disturbance.bodySize) strBody.resize(*disturbance.bodySize, cFill);
    return strBody;
}

CFrames SpoilF6(const CFrames& frames, const CDisturbance& disturbance) {
    std::string strText;
    for (const CDeviceFrame& frame : frames)
        strText += frame.GetBody();
    const CDeviceFrame& first = frames.front();
    const std::string strTail = strText.substr(std::min<size_t>(first.Get32(16), strText.size()));
    strText.resize(strText.size() - strTail.size());
    const CF6Header header{.nId = first.Get32(8), .nSession = first.Get32(24), .nStatus = first.Get8(12)};
    return F6Message(Resize(SpoilJson(strText, true, disturbance), disturbance, ' '), strTail, header);
}

}  // namespace

CFrames SpoilContent(CFrames frames, const CDisturbance& disturbance) {
    if (disturbance.refusal) CDeviceMemory::Refuse(frames, *disturbance.refusal);
    const bool bJson = disturbance.bWrongTypes || disturbance.bWrongLists || disturbance.nTextSize != 0;
    if (frames.empty() || !(bJson || disturbance.bodySize)) return frames;
    if (frames.front().GetCommand() == 0xF6) return SpoilF6(frames, disturbance);
    for (CDeviceFrame& frame : frames) {
        if (bJson && IsJson(frame)) frame.SetBody(SpoilJson(frame.GetBody(), false, disturbance));
        frame.SetBody(Resize(frame.GetBody(), disturbance, IsJson(frame) ? ' ' : 'x'));
    }
    return frames;
}

std::string SpoilBytes(const CFrames& frames, const CDisturbance& disturbance) {
    std::string strBytes;
    for (int i = 0; i < disturbance.nCopies; ++i)
        strBytes += frames.Encode(disturbance.nLengthError);
    // A command that nobody knows, and a heartbeat.
    if (disturbance.bJoined) strBytes = CDeviceFrame(0, "?").Encode() + strBytes + CDeviceFrame(0xB1).Encode();
    if (disturbance.dropAfter) strBytes.resize(std::min(strBytes.size(), *disturbance.dropAfter));
    return strBytes;
}
