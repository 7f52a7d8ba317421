#include "f6/face_library.h"

#include <string>

#include "f6/face_records.h"
#include "runtime/text.h"

static_assert(sizeof(FACE_PERSON_CONDITION) == 812);

namespace {

JSON_TABLE(GroupParam, FACE_GROUP_INFO) = {WHOLE("params.group").By<nullptr, BuildFaceGroup>()};
JSON_TABLE(GroupReply, FACE_GROUP_INFO) = {Needs("params"), WHOLE("params.group").By<ParseFaceGroup, nullptr>()};

// In a list, what can't be read keeps its place.
JSON_TABLE(ListedGroup, FACE_GROUP_INFO) = {WHOLE("").By<ParseFaceGroup, nullptr>()};
JSON_TABLE(ListedPerson, FACE_PERSON_RECORD) = {WHOLE("").By<ParsePersonWithImages, nullptr>()};

JSON_TABLE(NewGroup, CFaceId) = {Needs("params.groupID"), FIELD_AS("params.groupID", szText)};
JSON_TABLE(NewPerson, CFaceId) = {Needs("params.personID"), FIELD_AS("params.personID", szText)};
JSON_TABLE(NewImage, FACE_IMAGE_INFO) = {
    NeedsObject("params.faceImage"),
    WHOLE("params.faceImage").By<ParseFaceImage, nullptr>(),
};

JSON_TABLE(GroupId, char) = {WHOLE("params.groupID")};
JSON_TABLE(PersonId, char) = {WHOLE("params.personID")};
JSON_TABLE(ImageId, char) = {WHOLE("params.imageID")};

constexpr CJsonWord kSexes[] = {{"Male", 1}, {"Female", 2}};

JSON_TABLE(Condition, FACE_PERSON_CONDITION) = {
    FIELD_AS("params.groupID", szGroupID).IfSet(), FIELD_AS("params.personID", szPersonID).IfSet(),
    FIELD_AS("params.name", szName).IfSet(),       FIELD_AS("params.sex", nSex).Words(kSexes),
    FIELD_AS("params.ageLow", nAgeLow).IfSet(),    FIELD_AS("params.ageUp", nAgeUp).IfSet(),
    FIELD_AS("params.idType", szIDType).IfSet(),   FIELD_AS("params.ID", szID).IfSet(),
    FIELD_AS("params.address", szAddress).IfSet(),
};

// The device's object with the members that a record has changed. It also gets those that it lacks: devices know all
// that a record has.
template <auto Build, class Record>
void ChangeObject(CJsonRef place, CJsonView present, const Record& held, const Record& changed) {
    CJson before;
    CJson after;
    Build(before.Root(), held);
    Build(after.Root(), changed);
    place = present;
    for (const std::string& strName : before.View().GetNames())
        if (after.View()[strName].IsAbsent()) place.Remove(strName);
    for (const std::string& strName : after.View().GetNames()) {
        const CJsonView member = after.View()[strName];
        if (place.View()[strName].IsAbsent() || member != before.View()[strName]) place[strName] = member;
    }
}

}  // namespace

CFaceId::CFaceId(const char* szId) {
    SafeStrCopy(szText, FieldText(szId, sizeof(szText)));
}

// --- Groups

CF6JsonFaceAddGroup::CF6JsonFaceAddGroup() : CF6Message({kTable<GroupParam>, kTable<NewGroup>}) {}

CF6JsonFaceModGroup::CF6JsonFaceModGroup(CJsonView present, const FACE_GROUP_INFO& group) : CF6Message(CTables{}) {
    FACE_GROUP_INFO held{};
    ParseFaceGroup(present, held);
    ChangeObject<BuildFaceGroup>(Member("params.group"), present, held, group);
}

CF6JsonFaceGetAllGroup::CF6JsonFaceGetAllGroup()
    : CF6Message({.reply = kTable<ListedGroup>, .szRecords = "params.groups"}) {}

CF6JsonFaceGetGroup::CF6JsonFaceGetGroup(const CFaceId& group) : CF6Message({.reply = kTable<GroupReply>}) {
    Member("params.groupID") = group.szText;
}

CF6JsonFaceDelGroup::CF6JsonFaceDelGroup() : CF6Message({.request = kTable<GroupId>}) {}

// --- Persons

CF6JsonFaceAddPerson::CF6JsonFaceAddPerson(const CFaceId& group, const FACE_PERSON_INFO& person)
    : CF6Message({.reply = kTable<NewPerson>}) {
    FACE_PERSON_RECORD record{};
    SafeStrCopy(record.szGroupID, group.szText);
    record.person = person;
    Member("params.groupID") = group.szText;
    BuildPersonWithImages(Member("params.person"), record);
}

CF6JsonFaceModPerson::CF6JsonFaceModPerson(CJsonView present, const FACE_PERSON_INFO& person) : CF6Message(CTables{}) {
    FACE_PERSON_RECORD held{};
    ParsePersonWithImages(present, held);
    FACE_PERSON_RECORD changed = held;
    changed.person = person;
    ChangeObject<BuildPersonWithImages>(Member("params.person"), present, held, changed);
}

CF6JsonFaceDelPerson::CF6JsonFaceDelPerson() : CF6Message({.request = kTable<PersonId>}) {}

CF6JsonFaceGetPerson::CF6JsonFaceGetPerson(int32_t nStart, int32_t nNum)
    : CF6Message({kTable<Condition>, kTable<ListedPerson>, "params.persons"}) {
    if (nStart >= 0) Member("params.start") = nStart;
    Member("params.num") = nNum;
}

CF6JsonFaceGroupPerson::CF6JsonFaceGroupPerson(const CFaceId& group, int32_t nStart, int32_t nNum)
    : CF6Message({.reply = kTable<ListedPerson>, .szRecords = "params.persons"}) {
    Member("params.groupID") = group.szText;
    Member("params.start") = nStart;
    Member("params.num") = nNum;
}

CF6JsonFaceImageMatch::CF6JsonFaceImageMatch()
    : CF6Message({.reply = kTable<ListedPerson>, .szRecords = "params.persons"}) {}

// --- Images

CF6JsonFaceAddFace::CF6JsonFaceAddFace(const CFaceId& person) : CF6Message({.reply = kTable<NewImage>}) {
    Member("params.personID") = person.szText;
}

CF6JsonFaceGetFace::CF6JsonFaceGetFace(const CFaceId& image) : CF6Message(CTables{}) {
    Member("params.imageID") = image.szText;
}

CF6JsonFaceDelFace::CF6JsonFaceDelFace() : CF6Message({.request = kTable<ImageId>}) {}
