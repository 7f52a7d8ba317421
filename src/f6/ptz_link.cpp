#include "f6/ptz_link.h"

static_assert(sizeof(PTZ_LINK_BIND_INFO) == 4);
static_assert(sizeof(PTZ_LINK_MOVE_INFO) == 16);

namespace {

bool ReadBinding(CJsonView reply, PTZ_LINK_BIND_INFO& info) {
    const CJsonView binding = reply["params"]["bindInfo"][0];
    info.nBindChannel = binding["bindChannel"].Or(-1);
    return !binding.IsAbsent() && !binding.IsNull();
}

JSON_TABLE(Binding, PTZ_LINK_BIND_INFO) = {CODE(ReadBinding, nullptr)};

void WriteFraction(CJsonRef place, const int32_t& nCoordinate) {
    place = nCoordinate / 8192.0;
}

JSON_TABLE(Move, PTZ_LINK_MOVE_INFO) = {
    FIELD_AS("params.sx", sx).By<nullptr, WriteFraction>(),
    FIELD_AS("params.sy", sy).By<nullptr, WriteFraction>(),
    FIELD_AS("params.ex", ex).By<nullptr, WriteFraction>(),
    FIELD_AS("params.ey", ey).By<nullptr, WriteFraction>(),
};

}  // namespace

CF6JsonPtzLinkBind::CF6JsonPtzLinkBind() : CF6Message({.reply = kTable<Binding>, .bSendsChannel = true}) {
    Member("params").SetNull();
}

CF6JsonPtzLinkMove::CF6JsonPtzLinkMove() : CF6Message({.request = kTable<Move>, .bSendsChannel = true}) {}
