/*
 * Serves sensor points, subscriptions and configuration tables from one m_state, which the
 * handlers and the public methods reach through Serve and With. Setting a point only stores it;
 * subscribers hear of it when Notify is called.
 */
#include "simulator/sensor_gateway.h"

CSensorGateway::CSensorGateway(CSimulatedDevice& device) : m_device(device) {
    m_state.Serve(device, "sensor.setPointValue", [](CState& state, CServedCall& call) {
        // Creates the point on first use and overwrites it later.
        CJson& point = state.values[call.params["SensorID"].Or(0)][call.params["pointID"].Or("")];
        point["PointID"] = call.params["pointID"];
        point["value"] = call.params["value"];
        return true;
    });
    m_state.Serve(device, "sensor.getPointValueByID", [](CState& state, CServedCall& call) {
        const auto& points = state.values[call.params["SensorID"].Or(0)];
        for (size_t i = 0; i < call.params["PointIDs"].GetSize(); ++i) {
            const auto it = points.find(call.params["PointIDs"][i].Or(""));
            // An unknown point still takes its place, so value i belongs to PointIDs[i].
            call.reply["params"]["Values"].Append() = it == points.end() ? CJsonView() : it->second.View();
        }
        return true;
    });
    m_state.Serve(device, "sensor.attach", [](CState& state, CServedCall& call) {
        // Each attach gets a new number, so a link that attaches twice is notified twice.
        state.links[++state.nLastSubscription] = call.request.m_nLink;
        call.reply["params"]["SID"] = state.nLastSubscription;
        return true;
    });
    m_state.Serve(device, "sensor.detach",
                  [](CState& state, CServedCall& call) { return state.links.erase(call.params["SID"].Or(0)) > 0; });
}

void CSensorGateway::Notify(int nSensorId) {
    CJson message;
    message["method"] = "sensor.notify";
    message["params"]["SensorID"] = nSensorId;
    message["params"]["CustomKey"] = "key" + std::to_string(nSensorId);
    // Takes a copy of the subscriptions, so that pushing happens outside With. All of the sensor's
    // points go into the message, and every subscriber gets it, whatever the sensor.
    const auto links = m_state.With([&](CState& state) {
        for (const auto& [strId, point] : state.values[nSensorId])
            message["params"]["Values"].Append() = point.View();
        return state.links;
    });
    for (const auto& [nSubscription, nLink] : links) {
        message["params"]["SID"] = nSubscription;
        m_device.PushTo(nLink, F6Message(message.ToText()));
    }
}

size_t CSensorGateway::CountSubscriptions() const {
    return m_state.With([](const CState& state) { return state.links.size(); });
}

void CSensorGateway::SetChannelTable(const std::string& strName, const std::string& strArray) {
    m_state.With([&](CState& state) { state.tables[strName].Parse(strArray); });
    // Holds the name by value because the handler outlives this call.
    const auto isOfTable = [strName](const CDeviceRequest& request) {
        return request.m_strName.starts_with("configManager.") && request.GetJson()["params"]["name"].Or("") == strName;
    };
    m_state.Serve(m_device, isOfTable,
                  [strName](CState& state, CServedCall& call) { return ServeTable(state.tables[strName], call); });
}

bool CSensorGateway::ServeTable(CJson& table, CServedCall& call) {
    const bool bSingle = !call.params["channel"].IsAbsent();
    const size_t nChannel = call.params["channel"].Or(size_t{0});
    // With 4 entries channel 3 is served and 4 refused; without a channel the whole table is
    // meant.
    if (bSingle && nChannel >= table.View().GetSize()) return false;
    const CJsonRef place = bSingle ? table.Root().At(nChannel) : table.Root();
    if (call.request.m_strName == "configManager.getConfig") {
        call.reply["params"]["table"] = place.View();
    } else {
        // Every method but getConfig writes. place refers into the stored table, so this changes
        // it; a single channel's value comes as the first entry of an array.
        place = bSingle ? call.params["table"][0] : call.params["table"];
    }
    return true;
}
