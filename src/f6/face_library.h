// The groups, persons and images of a face library: methods of the object "FaceAlignment".
#pragma once

#include "f6/f6_message.h"
#include "qvnet/face_library.h"

// An id as the records have it.
struct CFaceId {
    CFaceId() = default;
    explicit CFaceId(const char* szId);

    char szText[32] = {};
};

// --- Groups

// "addGroup"
class CF6JsonFaceAddGroup : public CF6Message<FACE_GROUP_INFO, CFaceId> {
  public:
    CF6JsonFaceAddGroup();
};

// "modifyGroup": the group as the device has it, changed where the structure differs. One that isn't present is written
// as the structure has it.
class CF6JsonFaceModGroup : public CF6Message<CF6None, CF6None> {
  public:
    CF6JsonFaceModGroup(CJsonView present, const FACE_GROUP_INFO& group);
};

// "getGroups", into an array.
class CF6JsonFaceGetAllGroup : public CF6Message<CF6None, FACE_GROUP_INFO> {
  public:
    CF6JsonFaceGetAllGroup();
};

// "getGroup"
class CF6JsonFaceGetGroup : public CF6Message<CF6None, FACE_GROUP_INFO> {
  public:
    explicit CF6JsonFaceGetGroup(const CFaceId& group);
};

// "delGroup"
class CF6JsonFaceDelGroup : public CF6Message<char, CF6None> {
  public:
    CF6JsonFaceDelGroup();
};

// --- Persons

// "addPerson"
class CF6JsonFaceAddPerson : public CF6Message<CF6None, CFaceId> {
  public:
    CF6JsonFaceAddPerson(const CFaceId& group, const FACE_PERSON_INFO& person);
};

// "modifyPerson": the person as the device has it, changed where the description differs.
class CF6JsonFaceModPerson : public CF6Message<CF6None, CF6None> {
  public:
    CF6JsonFaceModPerson(CJsonView present, const FACE_PERSON_INFO& person);
};

// "delPerson"
class CF6JsonFaceDelPerson : public CF6Message<char, CF6None> {
  public:
    CF6JsonFaceDelPerson();
};

// "getPersons", into an array. A start below 0 is none.
class CF6JsonFaceGetPerson : public CF6Message<FACE_PERSON_CONDITION, FACE_PERSON_RECORD> {
  public:
    CF6JsonFaceGetPerson(int32_t nStart, int32_t nNum);
};

// "getGroupPersons", into an array.
class CF6JsonFaceGroupPerson : public CF6Message<CF6None, FACE_PERSON_RECORD> {
  public:
    CF6JsonFaceGroupPerson(const CFaceId& group, int32_t nStart, int32_t nNum);
};

// "photoAlign", into an array. The photo follows the request.
class CF6JsonFaceImageMatch : public CF6Message<CF6None, FACE_PERSON_RECORD> {
  public:
    CF6JsonFaceImageMatch();
};

// --- Images

// "addFace". The picture follows the request.
class CF6JsonFaceAddFace : public CF6Message<CF6None, FACE_IMAGE_INFO> {
  public:
    explicit CF6JsonFaceAddFace(const CFaceId& person);
};

// "getFace". The picture follows the reply, which says nothing else.
class CF6JsonFaceGetFace : public CF6Message<CF6None, CF6None> {
  public:
    explicit CF6JsonFaceGetFace(const CFaceId& image);
};

// "delFace"
class CF6JsonFaceDelFace : public CF6Message<char, CF6None> {
  public:
    CF6JsonFaceDelFace();
};
