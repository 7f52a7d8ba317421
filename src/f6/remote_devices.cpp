#include "f6/remote_devices.h"

#include "runtime/text.h"

namespace {

JSON_TABLE(Restart, char) = {WHOLE("params.deviceID")};

}  // namespace

bool CF6JsonRemoteDeviceGroup::BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const {
    if (strMethod != "configManager.getConfig") return false;
    CJson request;
    request["params"]["name"] = "RemoteDeviceGroup";
    BuildF6Request(request, strText, strMethod, nChannel);
    return true;
}

bool CF6JsonRemoteDeviceGroup::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    nOutLength = 0;
    CJson reply;
    if (out.empty() || !reply.Parse(strReply)) return false;
    const CJsonView params = reply.View()["params"];
    const std::string strId = params["table"][0]["Devices"][m_nIndex]["ID"].Or("");
    SafeStrCopy(reinterpret_cast<char*>(out.data()), strId, out.size());
    return !params.IsAbsent();
}

CF6JsonRemoteDeviceRestart::CF6JsonRemoteDeviceRestart() : CF6Message({.request = kTable<Restart>}) {}

CF6JsonRemoteDeviceRestore::CF6JsonRemoteDeviceRestore() : CF6Message(CTables{}) {
    Member("params.names").Append() = "/";
    Member("params.options").Append() = "Reset";
}

CF6JsonRemoteDeviceRestoreExcept::CF6JsonRemoteDeviceRestoreExcept() : CF6Message(CTables{}) {
    for (const char* szTable : {"VSP_GAYS", "DeviceInfo", "Network"})
        Member("params.names").Append() = szTable;
}
