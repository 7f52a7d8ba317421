/*
 * Remembers what set calls send and returns it to the matching get calls. All params lie in one
 * map, guarded by a mutex, and each set stores under the name of its get. The handlers hold this
 * object's address, so it must outlive the calls.
 */
#include "simulator/video_wall.h"

namespace {

// Channel 0 and window 2 without a "CompositeID" give "split.getSource 0 2 "; a missing number
// becomes -1.
std::string GetPlace(const std::string& strGet, CJsonView call, CJsonView window) {
    return strGet + " " + std::to_string(call["channel"].Or(-1)) + " " + std::to_string(window.Or(-1)) + " " +
           call["CompositeID"].Or("");
}

}  // namespace

CVideoWall::CVideoWall(CSimulatedDevice& device) {
    Keep(device, "split.getMode", "split.setMode");
    Keep(device, "split.getSource", "split.setSource");
    Keep(device, "decoderSplit.getSource", "decoderSplit.setSource");
    Keep(device, "decoderSplit.getScene", "decoderSplit.setScene");
    Keep(device, "decoderSplit.getPlan", "decoderSplit.setPlan");
    device.On("split.setMultiWindowSource", [this](const CDeviceRequest& call) {
        SetWindows(call.GetJson());
        return F6Reply(R"({"result":true})")(call);
    });
}

void CVideoWall::Keep(CSimulatedDevice& device, const char* szGet, const char* szSet) {
    device.On(szSet, [this, szGet](const CDeviceRequest& call) {
        const CJsonView params = call.GetJson()["params"];
        std::lock_guard lock(m_mutex);
        m_params[GetPlace(szGet, call.GetJson(), params["window"])].Root() = params;
        return F6Reply(R"({"result":true})")(call);
    });
    device.On(szGet, [this, szGet](const CDeviceRequest& call) {
        CJson reply;
        reply["result"] = true;
        std::lock_guard lock(m_mutex);
        // A place that was never set yields null here, which the next line turns into an empty
        // object.
        reply["params"] = m_params[GetPlace(szGet, call.GetJson(), call.GetJson()["params"]["window"])].View();
        if (reply.View()["params"].IsNull()) reply["params"].SetObject();
        return F6Reply(reply.ToText())(call);
    });
}

// A call without windows stops all those of its output.
void CVideoWall::SetWindows(CJsonView call) {
    const CJsonView params = call["params"];
    std::lock_guard lock(m_mutex);
    if (params["window"].GetSize() == 0) {
        // The closing space keeps channel 1 from also matching channel 10.
        const std::string strOutput = "split.getSource " + std::to_string(call["channel"].Or(-1)) + " ";
        std::erase_if(m_params, [&](const auto& entry) { return entry.first.starts_with(strOutput); });
    }
    for (size_t i = 0; i < params["window"].GetSize(); ++i) {
        // Writes to the entries that split.setSource uses, so split.getSource sees both; the three
        // lists belong together by index.
        CJson& window = m_params[GetPlace("split.getSource", call, params["window"][i])];
        window["cause"] = params["cause"][i];
        window["source"] = params["source"][i];
    }
}
