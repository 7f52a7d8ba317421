// The callbacks that the settings store keeps for the whole process, each with its type. A feature adds its line when
// it arrives; the numbers are fixed.
//
//  1 disconnect                 11 SSB alarms        21 F6 alarm pictures
//  2 snapshots                  12 BZS alarms        22 analytics alarms, for debugging
//  3 alarm states and events    13 face alarms       23 SSB alarms, for debugging
//  4 heartbeat                  14 parking alarms    24 BZS alarms, for debugging
//  5 drawing                    15 plate alarms      25 BZS alarms, extended, for debugging
//  6 GPS data                   16 staff counts      26 face alarms, for debugging
//  7 reconnection               17 ATM and SSB       27 staff counts, for debugging
//  8 sub-connections            18 IVA alarms        28 debugging information
//  9 front-end operations       19 F6 alarms         29 NVR search results
// 10 ATM alarms                 20 F6 alarm video    30, 31 sensor data
#pragma once

#include "qvnet/callbacks.h"
#include "runtime/data_center_ex.h"

inline constexpr CCallbackSlot<DisConnectCallBack> kDisconnectCallback{1};
inline constexpr CCallbackSlot<HeartBeatCallBack> kHeartbeatCallback{4};
inline constexpr CCallbackSlot<ReconnectCallBack> kReconnectCallback{7};
inline constexpr CCallbackSlot<SubConnCallBack> kSubConnCallback{8};
