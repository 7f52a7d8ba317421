#include "f6/event_groups.h"

#include "f6/event_handler.h"

static_assert(sizeof(EVENT_GROUP_CFG) == 7180);
static_assert(sizeof(SHORT_MSG_CFG) == 4364);

namespace {

JSON_TABLE(EventGroup, EVENT_GROUP_CFG) = {
    FIELD_AS("GroupName", szGroupName),
    FIELD_AS("Enable", nEnable).Flag(),
    FIELD_AS("EventHandler", stHandler).By<ParseEventHandler, BuildEventHandler>(),
};

JSON_TABLE(Receiver, SHORT_MSG_RECEIVER) = {
    FIELD_AS("Enable", nEnable),
    FIELD_AS("Mobile", szMobile),
    FIELD_AS("Name", szName),
};

JSON_TABLE(ShortMessage, SHORT_MSG_CFG) = {
    FIELD_AS("Enable", nEnable),
    FIELD_AS("SendInterv", nSendInterval),
    LIST_AS("Receivers", stReceiver, nReceiverNum).Of<Receiver>().KeepsPlaces(),
};

void KeepUnreadLinks(CJsonRef group, CJsonView present) {
    AddUnreadLinks(group["EventHandler"], present["EventHandler"]);
}

}  // namespace

CF6JsonEventGroupCfg::CF6JsonEventGroupCfg()
    : CF6Setting({.szName = "EventHandlerGroup",
                  .rows = kTable<EventGroup>,
                  .bRecords = true,
                  .pKeepPlaces = KeepUnreadLinks}) {}

CF6JsonShortMsgCfg::CF6JsonShortMsgCfg()
    : CF6Setting({.szName = "ShortMessage", .rows = kTable<ShortMessage>, .bRecords = true, .bWritesOne = true}) {}
