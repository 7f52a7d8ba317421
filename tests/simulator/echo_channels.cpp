#include "simulator/echo_channels.h"

#include <utility>

namespace {

constexpr uint8_t kData = 2;

}  // namespace

void CEchoChannels::Teach(CSimulatedDevice& device) {
    device.On({0x20, kData},
              [](const CDeviceRequest& request) { return SerialData(request.Get8(8), request.GetBody()); });
    device.On(0x44, [&device](const CDeviceRequest& request) {
        CFrames frames = device.AnswerItself(request);
        if (request.Get8(8) == kData) frames.push_back(TunnelData(request.Get8(20), request.GetBody()));
        return frames;
    });

    const Answer accept = F6Reply(R"({"result":true})");
    device.On("devComm.open", accept);
    device.On("devComm.close", accept);
    device.On("devComm.write", [accept](const CDeviceRequest& request) {
        CFrames frames = accept(request);
        for (CDeviceFrame& piece : F6Data(request.GetJson()["channel"].Or(-1), request.m_strTail))
            frames.push_back(std::move(piece));
        return frames;
    });
}

CDeviceFrame CEchoChannels::SerialData(uint8_t nPort, std::string strData) {
    return CDeviceFrame(0x20, std::move(strData)).Set8(8, nPort).Set8(9, kData);
}

CDeviceFrame CEchoChannels::TunnelData(uint8_t nTunnel, std::string strData) {
    constexpr uint32_t kNoRequest = 0xFFFFFFFF;
    return CDeviceFrame(0x44, std::move(strData)).Set8(8, kData).Set32(9, kNoRequest).Set8(20, nTunnel);
}

CFrames CEchoChannels::F6Data(int nPort, const std::string& strData) {
    return F6Message(R"({"method":"devComm.write","params":{"channel":)" + std::to_string(nPort) + "}}", strData);
}
