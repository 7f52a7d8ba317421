// The words with which F6 devices name things, and the codes of the public structures for them.
//
// Each table serves rows of JSON tables, as in FIELD_AS("Compression", nCodec).Words(kVideoCodecs, 7, "H.264"), and the
// functions below. Words are compared exactly; the first one of a code is the one that is written.
#pragma once

#include <cstdint>
#include <string_view>

#include "qvnet/f6_event_types.h"
#include "runtime/json/json_table.h"

// Events and alarms. Other words are 0, other codes "All".
inline constexpr CJsonWord kAlarmTypes[] = {
    {"VideoMotion", QVNET_EVENT_VIDEO_MOTION},
    {"VideoBlind", QVNET_EVENT_VIDEO_BLIND},
    {"VideoLoss", QVNET_EVENT_VIDEO_LOSS},
    {"AlarmLocal", QVNET_EVENT_ALARM_LOCAL},
    {"AnalogAlarm", QVNET_EVENT_ANALOG_ALARM},
    {"SmartSensorAlarm", QVNET_EVENT_SMART_SENSOR_ALARM},
    {"StorageLowSpace", QVNET_EVENT_STORAGE_LOW_SPACE},
    {"StorageFailure", QVNET_EVENT_STORAGE_FAILURE},
    {"FaceDetection", QVNET_EVENT_FACE_DETECTION},
    {"CrossLineDetection", QVNET_EVENT_CROSS_LINE_DETECTION},
    {"CrossFenceDetection", QVNET_EVENT_CROSS_FENCE_DETECTION},
    {"CrossRegionDetection", QVNET_EVENT_CROSS_REGION_DETECTION},
    {"FlowStat", QVNET_EVENT_FLOW_STAT},
    {"NumberStat", QVNET_EVENT_NUMBER_STAT},
    {"PasteDetection", QVNET_EVENT_PASTE_DETECTION},
    {"LeftDetection", QVNET_EVENT_LEFT_DETECTION},
    {"TakenAwayDetection", QVNET_EVENT_TAKEN_AWAY_DETECTION},
    {"Preservation", QVNET_EVENT_PRESERVATION},
    {"StayDetection", QVNET_EVENT_STAY_DETECTION},
    {"WanderDetection", QVNET_EVENT_WANDER_DETECTION},
    {"ParkingDetection", QVNET_EVENT_PARKING_DETECTION},
    {"MoveDetection", QVNET_EVENT_MOVE_DETECTION},
    {"TailDetection", QVNET_EVENT_TAIL_DETECTION},
    {"RunDetection", QVNET_EVENT_RUN_DETECTION},
    {"RetrogradeDetection", QVNET_EVENT_RETROGRADE_DETECTION},
    {"RioterDetection", QVNET_EVENT_RIOTER_DETECTION},
    {"DensityDetection", QVNET_EVENT_DENSITY_DETECTION},
    {"HDCTDensity", QVNET_EVENT_HDCT_DENSITY},
    {"HDCTHumanNums", QVNET_EVENT_HDCT_HUMAN_NUMS},
    {"HDCTTrailing", QVNET_EVENT_HDCT_TRAILING},
    {"ObjectDetection", QVNET_EVENT_OBJECT_DETECTION},
    {"ParkingGateway", QVNET_EVENT_PARKING_GATEWAY},
    {"ParkingSpaceDetection", QVNET_EVENT_PARKING_SPACE_DETECTION},
    {"PlateLicenseDetection", QVNET_EVENT_PLATE_LICENSE_DETECTION},
    {"AbnormalFaceDetection", QVNET_EVENT_ABNORMAL_FACE_DETECTION},
    {"FaceAlignment", QVNET_EVENT_FACE_ALIGNMENT},
    {"FaceStranger", QVNET_EVENT_FACE_STRANGER},
    {"HumanoidDetection", QVNET_EVENT_HUMANOID_DETECTION},
    {"StandingPunish", QVNET_EVENT_STANDING_PUNISH},
    {"HumanVehicleBikeDetection", QVNET_EVENT_HUMAN_VEHICLE_BIKE_DETECTION},
    {"BODYRunning", QVNET_EVENT_BODY_RUNNING},
    {"MotionDirectedDistance", QVNET_EVENT_MOTION_DIRECTED_DISTANCE},
    {"GeneralObjectDetection", QVNET_EVENT_GENERAL_OBJECT_DETECTION},
    {"DressCodeDetection", QVNET_EVENT_DRESS_CODE_DETECTION},
    {"AnimalsDetection", QVNET_EVENT_ANIMALS_DETECTION},
    {"CharacterDetection", QVNET_EVENT_CHARACTER_DETECTION},
    {"FireDetection", QVNET_EVENT_FIRE_DETECTION},
    {"ColorDetection", QVNET_EVENT_COLOR_DETECTION},
    {"DarkBrightnessDetection", QVNET_EVENT_DARK_BRIGHTNESS_DETECTION},
    {"LightBrightnessDetection", QVNET_EVENT_LIGHT_BRIGHTNESS_DETECTION},
    {"BlurDetection", QVNET_EVENT_BLUR_DETECTION},
    {"NoiseDetection", QVNET_EVENT_NOISE_DETECTION},
    {"StriationDetection", QVNET_EVENT_STRIATION_DETECTION},
    {"JitterDetection", QVNET_EVENT_JITTER_DETECTION},
    {"VideoFrozenDetection", QVNET_EVENT_VIDEO_FROZEN_DETECTION},
    {"CoverDetection", QVNET_EVENT_COVER_DETECTION},
    {"VideoLossDetection", QVNET_EVENT_VIDEO_LOSS_DETECTION},
    {"SceneChangeDetection", QVNET_EVENT_SCENE_CHANGE_DETECTION},
    {"CameraMovedDetection", QVNET_EVENT_CAMERA_MOVED_DETECTION},
    {"PtzAbnormalDetection", QVNET_EVENT_PTZ_ABNORMAL_DETECTION},
    {"UnbalanceDetection", QVNET_EVENT_UNBALANCE_DETECTION},
    {"SSBTrailingWithDrawals", QVNET_EVENT_SSB_TRAILING_WITH_DRAWALS},
    {"SSBPeopelHover", QVNET_EVENT_SSB_PEOPEL_HOVER},
    {"SSBPeopelFell", QVNET_EVENT_SSB_PEOPEL_FELL},
    {"SSBPeopelsGather", QVNET_EVENT_SSB_PEOPELS_GATHER},
    {"SSBRemnants", QVNET_EVENT_SSB_REMNANTS},
    {"SSBForbiddenAccess", QVNET_EVENT_SSB_FORBIDDEN_ACCESS},
    {"SSBFighting", QVNET_EVENT_SSB_FIGHTING},
    {"SSBSportsInvade", QVNET_EVENT_SSB_SPORTS_INVADE},
    {"SSBSuspiciousTrailing", QVNET_EVENT_SSB_SUSPICIOUS_TRAILING},
    {"SSBHijacking", QVNET_EVENT_SSB_HIJACKING},
    {"SSBHumanNums", QVNET_EVENT_SSB_HUMAN_NUMS},
    {"AtmPanelPaste", QVNET_EVENT_ATM_PANEL_PASTE},
    {"AtmKeyboardPaste", QVNET_EVENT_ATM_KEYBOARD_PASTE},
    {"AtmCardportPaste", QVNET_EVENT_ATM_CARDPORT_PASTE},
    {"AtmKeymaskPaste", QVNET_EVENT_ATM_KEYMASK_PASTE},
    {"AtmPeopleEnter", QVNET_EVENT_ATM_PEOPLE_ENTER},
    {"AtmPeopleLeave", QVNET_EVENT_ATM_PEOPLE_LEAVE},
    {"AtmPeopleLongOperation", QVNET_EVENT_ATM_PEOPLE_LONG_OPERATION},
    {"AtmFaceCapture", QVNET_EVENT_ATM_FACE_CAPTURE},
    {"AtmFaceUnnomal", QVNET_EVENT_ATM_FACE_UNNOMAL},
    {"SMASH", QVNET_EVENT_SMASH},
    {"TANK_LIEDOWN", QVNET_EVENT_TANK_LIEDOWN},
    {"TANK_BAGGAGE", QVNET_EVENT_TANK_BAGGAGE},
    {"TANK_GATHERING", QVNET_EVENT_TANK_GATHERING},
    {"AtmFaceMany", QVNET_EVENT_ATM_FACE_MANY},
    {"TANK_FIGHTING", QVNET_EVENT_TANK_FIGHTING},
    {"TANK_HIJACKING", QVNET_EVENT_TANK_HIJACKING},
    {"TANK_PUSH", QVNET_EVENT_TANK_PUSH},
    {"TANK_FIRE", QVNET_EVENT_TANK_FIRE},
    {"FalseKeyBoard", QVNET_EVENT_FALSE_KEY_BOARD},
    {"FalseCardReader", QVNET_EVENT_FALSE_CARD_READER},
    {"AtmPhoneFraud", QVNET_EVENT_ATM_PHONE_FRAUD},
    {"MotorDetection", QVNET_EVENT_MOTOR_DETECTION},
    {"NonMotorDetection", QVNET_EVENT_NON_MOTOR_DETECTION},
    {"SmartMotionDetection", QVNET_EVENT_SMART_MOTION_DETECTION},
    {"ThermalTempExcept", QVNET_EVENT_THERMAL_TEMP_EXCEPT},
    {"ThermalFireAlarm", QVNET_EVENT_THERMAL_FIRE_ALARM},
    {"QueueNumDetection", QVNET_EVENT_QUEUE_NUM_DETECTION},
    {"QueueStayDetection", QVNET_EVENT_QUEUE_STAY_DETECTION},
    {"ThermalTempRulesAlarm", QVNET_EVENT_THERMAL_TEMP_RULES_ALARM},
    {"ThermalTempContrast", QVNET_EVENT_THERMAL_TEMP_CONTRAST},
    {"ThermalColdTracking", QVNET_EVENT_THERMAL_COLD_TRACKING},
    {"ThermalHotTracking", QVNET_EVENT_THERMAL_HOT_TRACKING},
    {"SmartMotionHuman", QVNET_EVENT_SMART_MOTION_HUMAN},
    {"SmartMotionVehicle", QVNET_EVENT_SMART_MOTION_VEHICLE},
    {"TrashGarbagebin", QVNET_EVENT_TRASH_GARBAGEBIN},
    {"TrashOverflow", QVNET_EVENT_TRASH_OVERFLOW},
    {"TrashGarbage", QVNET_EVENT_TRASH_GARBAGE},
    {"ObjectPlacementDetection", QVNET_EVENT_OBJECT_PLACEMENT_DETECTION},
    {"ObjectRemovalDetection", QVNET_EVENT_OBJECT_REMOVAL_DETECTION},
};

// Other words are 0.
inline constexpr CJsonWord kColors[] = {{"White", 1},  {"Grey", 2},  {"Black", 3},  {"Green", 4},
                                        {"Blue", 5},   {"Red", 6},   {"Purple", 7}, {"Yellow", 8},
                                        {"Orange", 9}, {"Pink", 10}, {"Brown", 11}, {"Color", 12}};

// Some have several names. Other words are 0.
inline constexpr CJsonWord kResolutions[] = {
    {"D1", 0},         {"HD1", 1},        {"BCIF", 2},       {"CIF", 3},        {"QCIF", 4},       {"NHD", 39},
    {"640*360", 39},   {"VGA", 5},        {"QVGA", 6},       {"SVCD", 7},       {"QQVGA", 8},      {"SVGA", 9},
    {"SVGA1", 42},     {"WVGA", 43},      {"FWVGA", 44},     {"DVGA", 45},      {"XVGA", 10},      {"WXGA", 11},
    {"WXGA2", 46},     {"WXGA3", 47},     {"WXGA4", 48},     {"SXGA", 12},      {"WSXGA", 13},     {"UXGA", 14},
    {"WUXGA", 15},     {"ND1", 16},       {"720", 17},       {"1080", 18},      {"QFHD", 50},      {"1_3M", 19},
    {"1280x960", 19},  {"2_5M", 22},      {"1872x1408", 22}, {"5M", 23},        {"3744x1408", 23}, {"3M", 24},
    {"2048x1536", 24}, {"5_0M", 25},      {"2432x2048", 25}, {"1_2M", 26},      {"1216x1024", 26}, {"1408x1024", 27},
    {"3296x2472", 28}, {"5_1M", 29},      {"2560x1920", 29}, {"960H", 20},      {"DV720P", 30},    {"2560x1600", 31},
    {"2336x1752", 32}, {"2592x2048", 33}, {"1920x1440", 34}, {"2560x1440", 35}, {"2592x1520", 36}, {"2304x1296", 37},
    {"2048x1520", 38}, {"4096x2160", 49}, {"3840x2160", 50}, {"2592x1944", 51}, {"4000x3000", 52}, {"1792x980", 53},
    {"1792x1080", 54}, {"2688x1520", 55}, {"2880x1620", 56}, {"3072x1728", 57}};

// Other words are 7, other codes "H.264".
inline constexpr CJsonWord kVideoCodecs[] = {{"MPEG4", 0},   {"MPEG2", 2},  {"MPEG1", 3},   {"MJPG", 5},
                                             {"H.263", 4},   {"H.264", 7},  {"H.264+", 12}, {"H.265", 11},
                                             {"H.265+", 13}, {"H.264M", 8}, {"H.264H", 10}, {"H.264E", 9}};

// Other words are 0, other codes "G.711A".
inline constexpr CJsonWord kAudioCodecs[] = {{"G.711A", 0}, {"PCM", 1},     {"G.711Mu", 2}, {"AMR", 3},
                                             {"AAC", 4},    {"ADPCM", 5},   {"G.726", 6},   {"G.729", 7},
                                             {"MPEG2", 8},  {"G.726ASF", 9}};

// Other words are 0, other codes "Baseline".
inline constexpr CJsonWord kH264Profiles[] = {{"Baseline", 0}, {"Main", 1}, {"Extended", 2}, {"High", 3}};

// How reference frames are chosen. Other words are 0.
inline constexpr CJsonWord kRefModes[] = {{"1X", 1}, {"2X", 2}, {"4X", 3}, {"HI", 4}};

// What a thermal rule measures, and how it compares. Other words are 0.
inline constexpr CJsonWord kTempKinds[] = {
    {"MaxTemp", 0}, {"MinTemp", 1}, {"AvgTemp", 2}, {"TempContrast", 3}, {"TempRate", 4}};
inline constexpr CJsonWord kTempConditions[] = {{"Higher", 0}, {"Lower", 1}, {"Match", 2}};

int32_t AlarmNameToCode(std::string_view strName);
const char* AlarmCodeToName(int32_t nCode);
int32_t ColorNameToCode(std::string_view strName);
int32_t ResolutionNameToCode(std::string_view strName);
int32_t VideoCodecNameToCode(std::string_view strName);
const char* VideoCodecCodeToName(int32_t nCode);
int32_t AudioCodecNameToCode(std::string_view strName);
const char* AudioCodecCodeToName(int32_t nCode);
int32_t H264ProfileNameToCode(std::string_view strName);
const char* H264ProfileCodeToName(int32_t nCode);
int32_t RefModeNameToCode(std::string_view strName);
int32_t TempKindNameToCode(std::string_view strName);
int32_t TempConditionNameToCode(std::string_view strName);

// The type of a sensor's values, which devices describe in words of their own: 1 a fraction, 2 a text, 3 a date with a
// time, 4 a time, 0 anything else.
int32_t DataTypeNameToCode(std::string_view strName);
