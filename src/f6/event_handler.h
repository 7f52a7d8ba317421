// The "EventHandler" of rules and event groups, for the rows of their tables:
//
//     FIELD_AS("EventHandler", stHandler).By<ParseEventHandler, BuildEventHandler>(),
#pragma once

#include "qvnet/f6_event_handler.h"
#include "runtime/json/json.h"

// The handler must be cleared: what the device doesn't name stays as it is.
bool ParseEventHandler(CJsonView value, EVENT_HANDLER_CFG& handler);
void BuildEventHandler(CJsonRef place, const EVENT_HANDLER_CFG& handler);

// A handler shows only the entries of "PtzLink" that are links. This puts the others of the device's present handler
// back among them, so that both can be compared place by place.
void AddUnreadLinks(CJsonRef place, CJsonView present);
