#include "simulator/f5_habits.h"

namespace {

CFrames AnswerFaceAreas(CSimulatedDevice& device, const CDeviceRequest& request) {
    CFrames frames = device.AnswerItself(request);
    CJson answer;
    if (answer.Parse(frames.front().GetBody()) && answer.View()["faceAreaNum"].IsInteger()) {
        answer["faceareanum"] = answer.View()["faceAreaNum"].Or(0);
        answer.Root().Remove("faceAreaNum");
        frames.front().SetBody(answer.ToText());
    }
    return frames;
}

CFrames AnswerPlateRegion(CSimulatedDevice& device, CDeviceRequest request) {
    const auto pJson = std::make_shared<CJson>(*request.m_pJson);
    (*pJson)["Request"].Remove("RegionType");
    request.m_pJson = pJson;
    return device.AnswerItself(request);
}

}  // namespace

void CF5Habits::Teach(CSimulatedDevice& device) {
    device.On("ATM1_ALARMAREA_FACE", [&](const CDeviceRequest& request) { return AnswerFaceAreas(device, request); });
    device.On("LICENSE_PLATE_REGION",
              [&](const CDeviceRequest& request) { return AnswerPlateRegion(device, request); });
    const auto isUpload = [](const CDeviceRequest& request) {
        return request.m_strName == "BREL_CONFIG" && !request.GetJson()["nCmd"].IsAbsent();
    };
    device.On(isUpload, F5Reply(R"({"Request":{"Name":"BREL_CONFIG","OperateType":"AckSetConfig"}})"));
}
