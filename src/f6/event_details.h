// The part of an event that depends on its alarm type.
#pragma once

#include "qvnet/f6_event_record.h"
#include "runtime/json/json.h"

// Reads it from the event's "Data", for a record that has everything else.
void ParseEventDetail(CJsonView data, F6_ALARM_INFO& alarm);
