#include "f6/event_objects.h"

#include <string_view>

#include "f6/code_tables.h"
#include "f6/f6_fields.h"

static_assert(sizeof(ALARM_OBJECT_INFO) == 380);
static_assert(sizeof(PLATE_INFO) == 384);

namespace {

// "Unknown" and every other word leave a field at 0.
constexpr CJsonWord kSexes[] = {{"Man", 1}, {"Woman", 2}};
constexpr CJsonWord kGlasses[] = {{"Glassness", 1}, {"Glassless", 2}, {"SunGlass", 3}};
constexpr CJsonWord kFaceCaps[] = {{"Catness", 1}, {"Catless", 2}, {"Scarf", 3}};
constexpr CJsonWord kMasks[] = {{"Maskness", 1}, {"Maskless", 2}};
constexpr CJsonWord kLiveness[] = {{"Liveness", 1}, {"Liveless", 2}};

JSON_TABLE(Face, FACE_ATTRIBUTES) = {
    FIELD_AS("Glass", nGlass).Words(kGlasses),
    FIELD_AS("Cat", nCap).Words(kFaceCaps),
    FIELD_AS("Mask", nMask).Words(kMasks),
    FIELD_AS("Live", nLive).Words(kLiveness),
    FIELD_AS("Age", nAge),
    FIELD_AS("Sex", nSex).Words(kSexes),
};

constexpr CJsonWord kMotorPostures[] = {{"Tail", 1}, {"Head", 2}, {"Side", 3}};
constexpr CJsonWord kMotorCategories[] = {
    {"Car", 1},           {"MotorMicrobus", 2},  {"MotorPickup", 3},  {"CrossCountry", 4}, {"BusinessPurpose", 5},
    {"LightBus", 6},      {"MediumSizedBus", 7}, {"MotorBus", 8},     {"Bus", 9},          {"SchoolBus", 10},
    {"MiniTruck", 11},    {"PickUpTruck", 12},   {"MediumTruck", 13}, {"Truck", 14},       {"HeavyTruck", 15},
    {"ContainerCar", 16}, {"ForkliftTruck", 17}};
constexpr CJsonWord kPlateTypes[] = {{"Normal", 1},
                                     {"Black", 2},
                                     {"Yellow", 3},
                                     {"DoubleYellow", 4},
                                     {"Police", 5},
                                     {"Armed", 6},
                                     {"Military", 7},
                                     {"DoubleMilitary", 8},
                                     {"SAR", 9},
                                     {"Trainning", 10},
                                     {"Personal", 11},
                                     {"Agri", 12},
                                     {"Embassy", 13},
                                     {"Moto", 14},
                                     {"Tractor", 15},
                                     {"Other", 16},
                                     {"MiniAlternativeEnergy", 17},
                                     {"BigAlternativeEnergy", 18},
                                     {"NoMotor", 19},
                                     {"Temporary", 20},
                                     {"Trailer", 21},
                                     {"Cousulate", 22},
                                     {"HongKong", 23},
                                     {"Macao", 24},
                                     {"BigBus", 25}};
constexpr CJsonWord kMotorPlateColors[] = {{"ColorBlue", 1}, {"ColorYellow", 2}, {"White", 3},    {"Black", 4},
                                           {"Green", 5},     {"YellowGreen", 6}, {"GraDually", 7}};
constexpr CJsonWord kMotorColors[] = {{"Blue", 1},  {"Yellow", 2},  {"White", 3},   {"Black", 4},
                                      {"Red", 5},   {"Orange", 6},  {"Pink", 7},    {"Gray", 8},
                                      {"Green", 9}, {"Silver", 10}, {"Purple", 11}, {"Brown", 12}};

JSON_TABLE(Motor, MOTOR_ATTRIBUTES) = {
    FIELD_AS("Posture", nPosture).Words(kMotorPostures),  FIELD_AS("MotorCategory", nCategory).Words(kMotorCategories),
    FIELD_AS("PlateType", nPlateType).Words(kPlateTypes), FIELD_AS("PlateColor", nPlateColor).Words(kMotorPlateColors),
    FIELD_AS("MotorColor", nColor).Words(kMotorColors),
};

constexpr CJsonWord kNonMotorCategories[] = {{"Bicycle", 1}, {"Tricycle", 2}, {"MotorcycleOrEBike", 3}};
constexpr CJsonWord kNonMotorPostures[] = {{"Tail", 1}, {"Head", 2}, {"RightSide", 3}, {"LeftSide", 4}};
constexpr CJsonWord kHelmets[] = {{"HelmetLess", 1}, {"HelmetNess", 2}};
constexpr CJsonWord kRaincoats[] = {{"RaincoatLess", 1}, {"RaincoatNess", 2}};

JSON_TABLE(NonMotor, NON_MOTOR_ATTRIBUTES) = {
    FIELD_AS("NonMotorColor", nColor).Words(kColors),
    FIELD_AS("NonMotorCategory", nCategory).Words(kNonMotorCategories),
    FIELD_AS("Posture", nPosture).Words(kNonMotorPostures),
    FIELD_AS("Helmet", nHelmet).Words(kHelmets),
    FIELD_AS("Raincoat", nRaincoat).Words(kRaincoats),
};

constexpr CJsonWord kUpperStyles[] = {{"Plaid", 1}, {"Solidcolor", 2}, {"Patterned", 3}, {"Logo", 4}, {"Striped", 5}};
constexpr CJsonWord kLowerStyles[] = {{"Shorts", 1}, {"Pants", 2}, {"ShortSkirt", 3}, {"Longuette", 4}};
constexpr CJsonWord kBags[] = {{"BackPack", 1}, {"ShoulderBag", 2}, {"HandBag", 3}, {"Messengerbag", 4}, {"Trunk", 5}};
constexpr CJsonWord kHumanCaps[] = {{"Catness", 1}, {"Catless", 2}};
constexpr CJsonWord kUmbrellas[] = {{"Umbrellaless", 1}, {"Umbrellaness", 2}};

JSON_TABLE(Human, HUMAN_ATTRIBUTES) = {
    FIELD_AS("UpperStyle", nUpperStyle).Words(kUpperStyles),
    FIELD_AS("UpperColor", nUpperColor).Words(kColors),
    FIELD_AS("LowerStyle", nLowerStyle).Words(kLowerStyles),
    FIELD_AS("LowerColor", nLowerColor).Words(kColors),
    FIELD_AS("Bag", nBag).Words(kBags),
    FIELD_AS("Sex", nSex).Words(kSexes),
    FIELD_AS("Cat", nCap).Words(kHumanCaps),
    FIELD_AS("AgeRange", szAgeRange),
    FIELD_AS("Umbrella", nUmbrella).Words(kUmbrellas),
};

constexpr struct {
    std::string_view strType;
    std::string_view strCategory;  // empty for any
    CJsonRows rows;
} kAttributes[] = {
    {"HumanFace", "", kTable<Face>},
    {"Vehicle", "Motor", kTable<Motor>},
    {"Vehicle", "Non-Motor", kTable<NonMotor>},
    {"Human", "", kTable<Human>},
};

JSON_TABLE(Object, ALARM_OBJECT_INFO) = {
    FIELD_AS("ObjectID", nObjectID),     FIELD_AS("ObjectType", szObjectType),  FIELD_AS("Category", szCategory),
    FIELD_AS("Confidence", nConfidence), FIELD_AS("BoundingBox", nBoundingBox), FIELD_AS("Text", szText),
};

constexpr CJsonWord kPlateColors[] = {{"Blue", 1}, {"Yellow", 2}, {"White", 3}, {"Black", 4}, {"Red", 5}, {"Green", 6}};

void ReadColorText(CJsonView plate, PLATE_INFO& info) {
    if (!GetJsonString(plate["ColorType"], info.szColor)) GetJsonString(plate["PlateColor"], info.szColor);
}

JSON_TABLE(Plate, PLATE_INFO) = {
    FIELD_AS("Location", nLocation).Exact(),
    FIELD_AS("Number", szNumber),
    FIELD_AS("Type", szType),
    CODE(ReadColorText, nullptr),
    FIELD_AS("ColorType", nColor).Words(kPlateColors),
    FIELD_AS("Bright", nBright),
    FIELD_AS("Direction", nDirection),
    FIELD_AS("Confidence", nConfidence),
};

}  // namespace

void ParseObjectInfo(CJsonView object, ALARM_OBJECT_INFO& info) {
    ReadFields(object, info, kTable<Object>);
    ParseObjectAttributes(object["Extra"], info);
}

void ParseObjectAttributes(CJsonView extra, ALARM_OBJECT_INFO& info) {
    for (const auto& kind : kAttributes) {
        if (kind.strType != FieldText(info.szObjectType)) continue;
        if (!kind.strCategory.empty() && kind.strCategory != FieldText(info.szCategory)) continue;
        ReadRows(extra, &info.attributes, kind.rows, JsonReading::kStrict);
    }
}

void ParsePlateInfo(CJsonView plate, PLATE_INFO& info) {
    ReadFields(plate, info, kTable<Plate>);
}
