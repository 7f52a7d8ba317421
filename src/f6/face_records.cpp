#include "f6/face_records.h"

#include <algorithm>

#include "f6/f6_fields.h"
#include "runtime/public_time.h"

static_assert(sizeof(FACE_IMAGE_INFO) == 212);
static_assert(sizeof(FACE_PERSON_INFO) == 1004);
static_assert(sizeof(FACE_PERSON_RECORD) == 3024);
static_assert(sizeof(FACE_GROUP_INFO) == 972);
static_assert(sizeof(FACE_MATCH_RECORD) == 3692);

bool GetJsonSkinColor(CJsonView value, int32_t& nColor) {
    if (value.IsString()) nColor = ColorNameToIndex(value.Or(""));
    return value.IsString();
}

void SetJsonSkinColor(CJsonRef place, const int32_t& nColor) {
    place = ColorIndexToName(nColor, false);
}

namespace {

constexpr int32_t kAllChannels = -1;

void ReadChannels(CJsonView object, FACE_GROUP_INFO& group) {
    const CJsonView channels = object["channels"];
    int32_t nChannel = 0;
    if (GetJsonInt(channels.IsArray() ? channels[0] : channels, nChannel) && nChannel == kAllChannels) {
        group.bAllChannels = 1;
        return;
    }
    for (size_t i = 0; i < std::min(channels.GetSize(), std::size(group.byChannels)); ++i) {
        if (!GetJsonInt(channels[i], nChannel) || nChannel < 0 || nChannel >= std::ssize(group.byChannels)) continue;
        group.byChannels[nChannel] = 1;
    }
}

void WriteChannels(CJsonRef object, const FACE_GROUP_INFO& group) {
    if (group.bAllChannels != 0) {
        object["channels"].Append() = kAllChannels;
        return;
    }
    for (int32_t i = 0; i < std::ssize(group.byChannels); ++i) {
        if (group.byChannels[i] == 1) object["channels"].Append() = i;
    }
}

void ReadUpdateTime(CJsonView object, FACE_IMAGE_INFO& image) {
    const CJsonView time = object["updateTime"];
    if (time.IsNumber()) image.stUpdateTime = ToPublicTime(Time64ToDateTime(time.Or(int64_t{0}), 0));
}

// What lies before 1970, as a date of zeros does, has no unsigned number of seconds.
void WriteUpdateTime(CJsonRef object, const FACE_IMAGE_INFO& image) {
    const int64_t nSeconds = MakeTime64(image.stUpdateTime, 0);
    if (image.stUpdateTime.dwYear != 0 && nSeconds >= 0) object["updateTime"] = static_cast<uint64_t>(nSeconds);
}

JSON_TABLE(Group, FACE_GROUP_INFO) = {
    NeedsObject(""),
    FIELD_AS("groupID", szGroupID),
    FIELD_AS("name", szName),
    FIELD_AS("personNum", nPersonNum),
    FIELD_AS("threshold", nThreshold),
    FIELD_AS("remarks", szRemarks),
    CODE(ReadChannels, WriteChannels),
};

JSON_TABLE(Person, FACE_PERSON_INFO) = {
    NeedsObject(""),
    FIELD_AS("name", szName),
    FIELD_AS("sex", nSex),
    FIELD_AS("age", nAge),
    FIELD_AS("idType", szIDType),
    FIELD_AS("ID", szID),
    FIELD_AS("address", szAddress),
    FIELD_AS("remarks", szRemarks),
    FIELD_AS("threshold", nThreshold),
    FIELD_AS("relevantID", szRelevantID),
};

JSON_TABLE(Image, FACE_IMAGE_INFO) = {
    Needs(""),
    FIELD_AS("imageID", szImageID),
    FIELD_AS("area", nArea).Exact(),
    CODE(ReadUpdateTime, WriteUpdateTime),
    FIELD_AS("moustache", nMoustache).Words(kMoustaches),
    FIELD_AS("skinColor", nSkinColor).By<GetJsonSkinColor, SetJsonSkinColor>(),
};

JSON_TABLE(PersonWithImages, FACE_PERSON_RECORD) = {
    FIELD_AS("groupID", szGroupID),
    FIELD_AS("personID", szPersonID),
    FIELD_AS("", person).Of<Person>(),
    LIST_AS("images", images, nImageCount).Of<Image>().Counts(),
};

JSON_TABLE(Match, FACE_MATCH_RECORD) = {
    FIELD_AS("groupID", szGroupID),
    FIELD_AS("groupName", szGroupName),
    FIELD_AS("person.personID", szPersonID),
    FIELD(person).Of<Person>(),
    FIELD(image).Of<Image>(),
    FIELD_AS("matchRate", nMatchRate),
    FIELD_AS("image.temperature", fTemperature),
    FIELD_AS("image.mask", nMask),
    FIELD_AS("occurTime", stOccurTime).By<GetJsonDateTime, nullptr>(),
    FIELD_AS("statisticStartTime", stStatisticStartTime).By<GetJsonDateTime, nullptr>(),
    FIELD_AS("statisticEndTime", stStatisticEndTime).By<GetJsonDateTime, nullptr>(),
    FIELD_AS("statisticMatchedTimes", nStatisticMatchedTimes),
};

}  // namespace

void BuildFaceGroup(CJsonRef object, const FACE_GROUP_INFO& group) {
    WriteFields(object, group, kTable<Group>);
}
bool ParseFaceGroup(CJsonView object, FACE_GROUP_INFO& group) {
    return ReadFields(object, group, kTable<Group>);
}

void BuildFacePerson(CJsonRef object, const FACE_PERSON_INFO& person) {
    WriteFields(object, person, kTable<Person>);
}
bool ParseFacePerson(CJsonView object, FACE_PERSON_INFO& person) {
    return ReadFields(object, person, kTable<Person>);
}

void BuildFaceImage(CJsonRef object, const FACE_IMAGE_INFO& image) {
    WriteFields(object, image, kTable<Image>);
}
bool ParseFaceImage(CJsonView object, FACE_IMAGE_INFO& image) {
    return ReadFields(object, image, kTable<Image>);
}

void BuildPersonWithImages(CJsonRef object, const FACE_PERSON_RECORD& record) {
    WriteFields(object, record, kTable<PersonWithImages>);
}
bool ParsePersonWithImages(CJsonView object, FACE_PERSON_RECORD& record) {
    return ReadFields(object, record, kTable<PersonWithImages>);
}

bool ParseFaceMatchRecord(CJsonView object, FACE_MATCH_RECORD& match) {
    return ReadFields(object, match, kTable<Match>);
}
