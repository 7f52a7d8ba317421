// The records of the face library as JSON objects.
//
// Writers add their members to the object. Readers leave a field whose member is missing or of another type. All serve
// as the functions of a table's row, as in FIELD_AS("params.group", group).By<ParseFaceGroup, BuildFaceGroup>().
#pragma once

#include "qvnet/face_records.h"
#include "runtime/json/json_table.h"

void BuildFaceGroup(CJsonRef object, const FACE_GROUP_INFO& group);
bool ParseFaceGroup(CJsonView object, FACE_GROUP_INFO& group);  // false for what is no object

void BuildFacePerson(CJsonRef object, const FACE_PERSON_INFO& person);
bool ParseFacePerson(CJsonView object, FACE_PERSON_INFO& person);  // false for what is no object

void BuildFaceImage(CJsonRef object, const FACE_IMAGE_INFO& image);
bool ParseFaceImage(CJsonView object, FACE_IMAGE_INFO& image);  // false for null

// The person's description stands in the object itself, beside its ids and "images".
void BuildPersonWithImages(CJsonRef object, const FACE_PERSON_RECORD& record);
bool ParsePersonWithImages(CJsonView object, FACE_PERSON_RECORD& record);

// All but the index, the channel and the snapshot, which are the event's.
bool ParseFaceMatchRecord(CJsonView object, FACE_MATCH_RECORD& match);

// What searches ask for, too.
inline constexpr CJsonWord kMoustaches[] = {{"no", 1}, {"with", 2}, {"whiskers", 3}, {"plaster", 4}};
bool GetJsonSkinColor(CJsonView value, int32_t& nColor);
void SetJsonSkinColor(CJsonRef place, const int32_t& nColor);
