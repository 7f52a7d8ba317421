// What the analytics of a device have seen in an event.
#pragma once

#include "qvnet/f6_event_parts.h"
#include "runtime/json/json.h"

void ParseObjectInfo(CJsonView object, ALARM_OBJECT_INFO& info);
// Reads "Extra" by the type and the category that the object already has.
void ParseObjectAttributes(CJsonView extra, ALARM_OBJECT_INFO& info);

void ParsePlateInfo(CJsonView plate, PLATE_INFO& info);
