// The records with which a device's video analytics are tuned. They don't say what they are: the subscription does.
#pragma once

#include <cstdint>

class CAlarmBacklog;
class CApiCommMdl;
class CDevAlarmEventAck;

enum EDebugKind : uint32_t { kNoDebug, kAlarmDebug, kSsbDebug, kBzsDebug, kFaceDebug, kStaffDebug, kDebugInfo };

// Tells the record of an event to the callback of the login's kind.
void CopyAlarmRecord(CApiCommMdl& endpoint, CAlarmBacklog& backlog, const CDevAlarmEventAck& event);
