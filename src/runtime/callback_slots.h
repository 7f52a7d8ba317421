// The callbacks of the application, each with its type. The settings store keeps one of each for the whole process; a
// login may have its own (device/endpoint/login_callbacks.h).
#pragma once

#include "qvnet/alarm_messages.h"
#include "qvnet/analytics_alarms.h"
#include "qvnet/analytics_debug.h"
#include "qvnet/callbacks.h"
#include "qvnet/device_reports.h"
#include "qvnet/f6_events.h"
#include "qvnet/media_data.h"
#include "qvnet/sensor_values.h"
#include "qvnet/snapshot.h"
#include "runtime/data_center_ex.h"

inline constexpr CCallbackSlot<DisConnectCallBack> kDisconnectCallback{1};
inline constexpr CCallbackSlot<SnapRevCallBack> kSnapCallback{2};
inline constexpr CCallbackSlot<MessageCallBack> kMessageCallback{3};
inline constexpr CCallbackSlot<HeartBeatCallBack> kHeartbeatCallback{4};
inline constexpr CCallbackSlot<DrawCallBack> kDrawCallback{5};
inline constexpr CCallbackSlot<GpsCallBack> kGpsCallback{6};
inline constexpr CCallbackSlot<ReconnectCallBack> kReconnectCallback{7};
inline constexpr CCallbackSlot<SubConnCallBack> kSubConnCallback{8};
inline constexpr CCallbackSlot<FrontEndOperateCallBack> kFrontEndCallback{9};
inline constexpr CCallbackSlot<IvaSceneAlarmCallBack> kAtmAlarmCallback{10};
inline constexpr CCallbackSlot<IvaSceneAlarmCallBack> kSsbAlarmCallback{11};
inline constexpr CCallbackSlot<IvaSceneAlarmCallBack> kBzsAlarmCallback{12};
inline constexpr CCallbackSlot<IvaSceneAlarmCallBack> kFaceAlarmCallback{13};
inline constexpr CCallbackSlot<IvaParkingAlarmCallBack> kParkingAlarmCallback{14};
inline constexpr CCallbackSlot<IvaPlateAlarmCallBack> kPlateAlarmCallback{15};
inline constexpr CCallbackSlot<IvaStaffAlarmCallBack> kStaffAlarmCallback{16};
inline constexpr CCallbackSlot<IvaSceneAlarmCallBack> kAtmSsbAlarmCallback{17};
inline constexpr CCallbackSlot<IvaDvrAlarmCallBack> kDvrAlarmCallback{18};
inline constexpr CCallbackSlot<F6AlarmCallBack> kF6AlarmCallback{19};
inline constexpr CCallbackSlot<F6AlarmVideoCallBack> kF6VideoCallback{20};
inline constexpr CCallbackSlot<F6AlarmPictureCallBack> kF6PictureCallback{21};
inline constexpr CCallbackSlot<IvaAlarmDebugCallBack> kAlarmDebugCallback{22};
inline constexpr CCallbackSlot<IvaSceneDebugCallBack> kSsbDebugCallback{23};
inline constexpr CCallbackSlot<IvaSceneDebugCallBack> kBzsDebugCallback{24};
inline constexpr CCallbackSlot<IvaSceneDebugCallBackEx> kBzsDebugExCallback{25};
inline constexpr CCallbackSlot<IvaSceneDebugCallBack> kFaceDebugCallback{26};
inline constexpr CCallbackSlot<IvaStaffDebugCallBack> kStaffDebugCallback{27};
inline constexpr CCallbackSlot<IvaDebugInfoCallBack> kDebugInfoCallback{28};
inline constexpr CCallbackSlot<NvrSearchCallBack> kNvrSearchCallback{29};
inline constexpr CCallbackSlot<SensorDataCallBack> kSensorCallback{30};
inline constexpr CCallbackSlot<SensorDataCallBackEx> kSensorExCallback{31};

// Those that only logins have.
inline constexpr CCallbackSlot<fRevLinkCallBack> kRevLinkCallback{32};
inline constexpr CCallbackSlot<IvaAlarmVideoCallBack> kAlarmVideoCallback{33};
inline constexpr CCallbackSlot<F6AlarmVideoDownloadCallBack> kF6VideoDownloadCallback{34};
inline constexpr CCallbackSlot<F6AlarmPictureCallBack> kF6PictureDownloadCallback{35};
