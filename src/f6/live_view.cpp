#include "f6/live_view.h"

namespace {

constexpr CJsonWord kTransports[] = {{"TCP", 0}, {"UDP", 1}, {"multicast", 2}};

JSON_TABLE(Setup, DEV_VIDEO_INPUT_SETUP) = {
    FIELD_AS("params.channel", nChannel),
    FIELD_AS("params.streamType", nStreamType),
    FIELD_AS("params.transport", nTransport).Words(kTransports),
    FIELD_AS("params.sceneMode", nSceneMode),
    FIELD_AS("params.screen", nScreen).IfNotNegative(),
};

JSON_TABLE(SetupReply, CF6VideoSession) = {
    NeedsObject("params"),
    FIELD_AS("params.sessionId", nSessionId),
};

JSON_TABLE(Session, CF6VideoSession) = {
    FIELD_AS("sessionId", nSessionId),
};

}  // namespace

CF6JsonSetup::CF6JsonSetup() : CF6Message({.request = kTable<Setup>, .reply = kTable<SetupReply>}) {}
CF6JsonVideoSession::CF6JsonVideoSession() : CF6Message({.request = kTable<Session>}) {}
