#include "simulator/keyed_search.h"

#include "runtime/json/json_table.h"

const CKeyedSearch::CForm CKeyedSearch::kFaceEvents = {"FaceAlignment.findFaceEvent",
                                                       "FaceAlignment.nextFaceEvent",
                                                       "FaceAlignment.findClose",
                                                       "params.findToken",
                                                       "params.findToken",
                                                       "params.findToken",
                                                       "params.Datas"};
const CKeyedSearch::CForm CKeyedSearch::kMeasuringPoints = {
    "sensor.findPointStruct", "sensor.findNext", "sensor.findClose", "params.findKey",
    "params.findKey",         "params.findKey",  "params.infos"};
const CKeyedSearch::CForm CKeyedSearch::kHistoryValues = {
    "SensorData.findData", "SensorData.findNextData", "SensorData.close", "result", "params.transaction", "transaction",
    "params.data"};
const CKeyedSearch::CForm CKeyedSearch::kHistoryAlarms = {
    "SensorData.findData", "SensorData.findNextData", "SensorData.close", "result", "params.transaction", "transaction",
    "params.event"};

CKeyedSearch::CKeyedSearch(CSimulatedDevice& device, const CForm& form) {
    m_state.Serve(device, form.szOpen, [form](CState& state, CServedCall& call) {
        state.positions[++state.nLastKey] = 0;
        PlaceMember(call.reply, form.szKeyInReply) = state.nLastKey;
        return true;
    });
    m_state.Serve(device, form.szNext, [form](CState& state, CServedCall& call) {
        const auto it = state.positions.find(FindMember(call.request.GetJson(), form.szKeyInNext).Or(0));
        if (it == state.positions.end()) return false;
        for (int i = 0; i < call.params["count"].Or(0) && it->second < state.elements.size(); ++i) {
            CJson element;
            element.Parse(state.elements[it->second++]);
            PlaceMember(call.reply, form.szList).Append() = element.View();
        }
        return true;
    });
    m_state.Serve(device, form.szClose, [form](CState& state, CServedCall& call) {
        return state.positions.erase(FindMember(call.request.GetJson(), form.szKeyInClose).Or(0)) > 0;
    });
}

void CKeyedSearch::SetElements(std::vector<std::string> elements) {
    m_state.With([&](CState& state) { state.elements = std::move(elements); });
}

size_t CKeyedSearch::CountOpen() const {
    return m_state.With([](const CState& state) { return state.positions.size(); });
}
