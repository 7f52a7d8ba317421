#include "f6/network_status.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "runtime/text.h"

static_assert(sizeof(REMOTE_DEVICE_STATUS_LIST) == 40964);

namespace {

// --- Cameras of a recorder

constexpr CJsonWord kErrors[] = {{"Logining", 3}, {"PwdFailed", 7}, {"UserLocked", 9}};

void ReadErrorNumber(CJsonView value, uint32_t& nState) {
    if (value.IsInteger()) value.Get(nState);  // not false, which would read as online
}

// The error of a camera that isn't there is a word or the device's own number.
JSON_TABLE(ChannelState, REMOTE_DEVICE_STATUS) = {
    PRESET(nState, 2),  // not connected
    FIELD_AS("Error", nState).By<ReadErrorNumber, nullptr>(),
    FIELD_AS("Error", nState).Words(kErrors),
};

// Cameras are known by their places only.
void ReadChannelStates(CJsonView reply, REMOTE_DEVICE_STATUS_LIST& list) {
    const CJsonView cameras = reply["params"]["status"];
    const size_t nCount = std::min(cameras.GetSize(), std::size(list.NetChnState));
    for (size_t i = 0; i < nCount; ++i) {
        if (!cameras[i]["Online"].Or(false)) ReadFields(cameras[i], list.NetChnState[i], kTable<ChannelState>);
        list.NetChnState[i].nChn = static_cast<uint32_t>(i);
    }
    list.nNetChnNum = static_cast<int32_t>(nCount);
}

JSON_TABLE(ChannelStates, REMOTE_DEVICE_STATUS_LIST) = {
    NeedsArray("params.status"),
    CODE(ReadChannelStates, nullptr),
};

}  // namespace

CF6JsonChannelState::CF6JsonChannelState() : CF6Message({.reply = kTable<ChannelStates>}) {}

CF6JsonCloudID::CF6JsonCloudID() : CF6Message(CTables()) {}

bool CF6JsonCloudID::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    constexpr size_t kLeastSize = 32;
    nOutLength = 0;
    CJson reply;
    std::string strID;
    if (out.size() < kLeastSize || !reply.Parse(strReply)) return false;
    if (reply.View()["params"]["State"].Get(strID) != JsonRead::kOk) return false;
    nOutLength = SafeStrCopy(reinterpret_cast<char*>(out.data()), strID, out.size());
    return true;
}
