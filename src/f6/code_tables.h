// The words with which F6 devices name things, and the codes of the public structures for them.
//
// Each table serves rows of JSON tables, as in FIELD_AS("Compression", nCodec).Words(kVideoCodecs, 7, "H.264"), and the
// functions below. Words are compared exactly; the first one of a code is the one that is written.
#pragma once

#include <cstdint>
#include <string_view>

#include "runtime/json/json_table.h"

// Events and alarms. Other words are 0, other codes "All".
inline constexpr CJsonWord kAlarmTypes[] = {
    {"VideoMotion", 1},
    {"VideoBlind", 2},
    {"VideoLoss", 3},
    {"AlarmLocal", 4},
    {"AnalogAlarm", 5},
    {"SmartSensorAlarm", 6},
    {"StorageLowSpace", 20},
    {"StorageFailure", 21},
    {"FaceDetection", 100},
    {"CrossLineDetection", 101},
    {"CrossFenceDetection", 102},
    {"CrossRegionDetection", 103},
    {"FlowStat", 105},
    {"NumberStat", 106},
    {"PasteDetection", 107},
    {"LeftDetection", 108},
    {"TakenAwayDetection", 109},
    {"Preservation", 110},
    {"StayDetection", 111},
    {"WanderDetection", 112},
    {"ParkingDetection", 113},
    {"MoveDetection", 114},
    {"TailDetection", 115},
    {"RunDetection", 116},
    {"RetrogradeDetection", 117},
    {"RioterDetection", 118},
    {"DensityDetection", 119},
    {"HDCTDensity", 122},
    {"HDCTHumanNums", 123},
    {"HDCTTrailing", 124},
    {"ObjectDetection", 128},
    {"ParkingGateway", 129},
    {"ParkingSpaceDetection", 130},
    {"PlateLicenseDetection", 131},
    {"AbnormalFaceDetection", 132},
    {"FaceAlignment", 133},
    {"FaceStranger", 134},
    {"HumanoidDetection", 135},
    {"StandingPunish", 136},
    {"HumanVehicleBikeDetection", 137},
    {"BODYRunning", 138},
    {"MotionDirectedDistance", 139},
    {"GeneralObjectDetection", 140},
    {"DressCodeDetection", 141},
    {"AnimalsDetection", 142},
    {"CharacterDetection", 143},
    {"FireDetection", 144},
    {"ColorDetection", 145},
    {"DarkBrightnessDetection", 150},
    {"LightBrightnessDetection", 151},
    {"BlurDetection", 152},
    {"NoiseDetection", 153},
    {"StriationDetection", 154},
    {"JitterDetection", 155},
    {"VideoFrozenDetection", 156},
    {"CoverDetection", 157},
    {"VideoLossDetection", 158},
    {"SceneChangeDetection", 159},
    {"CameraMovedDetection", 160},
    {"PtzAbnormalDetection", 161},
    {"UnbalanceDetection", 162},
    {"SSBTrailingWithDrawals", 200},
    {"SSBPeopelHover", 201},
    {"SSBPeopelFell", 202},
    {"SSBPeopelsGather", 203},
    {"SSBRemnants", 204},
    {"SSBForbiddenAccess", 205},
    {"SSBFighting", 206},
    {"SSBSportsInvade", 207},
    {"SSBSuspiciousTrailing", 208},
    {"SSBHijacking", 209},
    {"SSBHumanNums", 210},
    {"AtmPanelPaste", 250},
    {"AtmKeyboardPaste", 251},
    {"AtmCardportPaste", 252},
    {"AtmKeymaskPaste", 253},
    {"AtmPeopleEnter", 254},
    {"AtmPeopleLeave", 255},
    {"AtmPeopleLongOperation", 256},
    {"AtmFaceCapture", 257},
    {"AtmFaceUnnomal", 258},
    {"SMASH", 259},
    {"TANK_LIEDOWN", 260},
    {"TANK_BAGGAGE", 261},
    {"TANK_GATHERING", 262},
    {"AtmFaceMany", 263},
    {"TANK_FIGHTING", 264},
    {"TANK_HIJACKING", 265},
    {"TANK_PUSH", 266},
    {"TANK_FIRE", 267},
    {"FalseKeyBoard", 268},
    {"FalseCardReader", 269},
    {"AtmPhoneFraud", 270},
    {"MotorDetection", 400},
    {"NonMotorDetection", 401},
    {"SmartMotionDetection", 402},
    {"ThermalTempExcept", 403},
    {"ThermalFireAlarm", 404},
    {"QueueNumDetection", 405},
    {"QueueStayDetection", 406},
    {"ThermalTempRulesAlarm", 407},
    {"ThermalTempContrast", 408},
    {"ThermalColdTracking", 409},
    {"ThermalHotTracking", 410},
    {"SmartMotionHuman", 411},
    {"SmartMotionVehicle", 412},
    {"TrashGarbagebin", 413},
    {"TrashOverflow", 414},
    {"TrashGarbage", 415},
    {"ObjectPlacementDetection", 416},
    {"ObjectRemovalDetection", 417},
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
