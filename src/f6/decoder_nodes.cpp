#include "f6/decoder_nodes.h"

#include "f6/f6_fields.h"
#include "runtime/text.h"

static_assert(sizeof(NVD_NODE_SEARCH_INFO) == 400);
static_assert(sizeof(NVD_NODE_ADDR) == 360);
static_assert(sizeof(NVD_NODE_INFO) == 332 && sizeof(NVD_NODE_LIST) == 21252);
static_assert(sizeof(NVD_NODE_MASTER) == 328);

namespace {

JSON_TABLE(Found, NVD_NODE_SEARCH_INFO) = {
    FIELD_AS("MAC", szMAC),        FIELD_AS("DeviceIP", szDeviceIP),     FIELD_AS("DevicePort", nDevicePort),
    FIELD_AS("WEBPort", nWebPort), FIELD_AS("DeviceType", szDeviceType),
};

JSON_TABLE(AddressAndLogin, NVD_NODE_ADDR) = {
    FIELD_AS("params.DeviceIP", szDeviceIP),
    FIELD_AS("params.UserName", szUserName),
    FIELD_AS("params.Passwd", szPassword),
};

JSON_TABLE(Access, NVD_NODE_ADDR) = {
    WHOLE("").Of<AddressAndLogin>(),
    FIELD_AS("params.DevicePort", nDevicePort),
    FIELD_AS("params.WEBPort", nWebPort),
};

JSON_TABLE(NodeID, char) = {
    WHOLE("params.NodeID"),
};

JSON_TABLE(Node, NVD_NODE_INFO) = {
    FIELD_AS("NodeID", szNodeID),
    FIELD_AS("DeviceIP", szDeviceIP),
    FIELD_AS("DevicePort", nDevicePort),
    FIELD_AS("WEBPort", nWebPort),
};

JSON_TABLE(Nodes, NVD_NODE_LIST) = {
    LIST_AS("params.table", stNode, nCount).Of<Node>().KeepsPlaces(),
};

constexpr CJsonWord kErrors[] = {{"disConn", QVNET_NODE_NOT_CONNECTED},
                                 {"errPwd", QVNET_NODE_WRONG_PASSWORD},
                                 {"nonDecoder", QVNET_NODE_NO_DECODER}};

void ReadOnline(CJsonView value, int32_t& nState) {
    int32_t nOnline = 0;
    if (GetJsonInt(value, nOnline) && nOnline == 1) nState = QVNET_NODE_OK;
}

// Each row overrules those before it.
JSON_TABLE(State, NVD_NODE_INFO) = {
    FIELD_AS("NodeID", szNodeID),
    PRESET(nState, QVNET_NODE_FAILED),
    FIELD_AS("error", nState).Words(kErrors),
    FIELD_AS("online", nState).By<ReadOnline, nullptr>(),
};

JSON_TABLE(States, NVD_NODE_LIST) = {
    LIST_AS("params.Nodes", stNode, nCount).Of<State>().KeepsPlaces(),
};

JSON_TABLE(Master, NVD_NODE_MASTER) = {
    FIELD_AS("params.DeviceIP", szDeviceIP),
    FIELD_AS("params.DevicePort", nDevicePort),
    FIELD_AS("params.WEBPort", nWebPort),
};

}  // namespace

CF6JsonNVDSearch::CF6JsonNVDSearch() : CF6Message({.reply = kTable<Found>, .szRecords = "params"}) {}

CF6JsonNVDSetIP::CF6JsonNVDSetIP(const char* szMAC) : CF6Message({.request = kTable<AddressAndLogin>}) {
    Member("params.MAC") = FieldText(szMAC, sizeof(NVD_NODE_SEARCH_INFO::szMAC) - 1);
}

CF6JsonNVDAddNode::CF6JsonNVDAddNode() : CF6Message({.request = kTable<Access>}) {}

bool CF6JsonNVDAddNode::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    nOutLength = 0;
    CJson reply;
    if (!reply.Parse(strReply)) return false;
    const CJsonView id = reply.View()["params"]["NodeID"];
    if (!id.IsString() && !id.IsInteger()) return false;
    const std::string strID = id.IsString() ? id.Or("") : std::to_string(id.Or(int64_t{0}));
    nOutLength = SafeStrCopy(reinterpret_cast<char*>(out.data()), strID, out.size());
    return true;
}

CF6JsonNVDDelNode::CF6JsonNVDDelNode() : CF6Message({.request = kTable<NodeID>}) {}

CF6JsonNVDEditNode::CF6JsonNVDEditNode(const char* szNodeID) : CF6Message({.request = kTable<Access>}) {
    Member("params.NodeID") = szNodeID;
}

CF6JsonNVDNodeCfg::CF6JsonNVDNodeCfg() : CF6Message({.reply = kTable<Nodes>}) {
    Member("params.name") = "DecoderNode";
}

CF6JsonNVDGetNodeState::CF6JsonNVDGetNodeState() : CF6Message({.reply = kTable<States>}) {}

CF6JsonNVDNodeMaster::CF6JsonNVDNodeMaster()
    : CF6Message({.request = kTable<Master>, .reply = kTable<Master>, .bInputOptional = true}) {}

void CF6JsonNVDNodeMaster::SetMaster(const NVD_NODE_MASTER* pMaster) {
    Member("params").SetNull();
    m_pInput = pMaster;
}
