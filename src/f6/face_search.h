// The search of stored face events: methods of the object "FaceAlignment".
#pragma once

#include "f6/f6_message.h"
#include "qvnet/face_search.h"

// "findFaceEvent", which answers with the token of the search. A picture follows the request.
class CF6JsonFaceSearchBegin : public CF6Message<FACE_SEARCH_CONDITION, int32_t> {
  public:
    CF6JsonFaceSearchBegin();
};

// "nextFaceEvent", into an array. Elements that are no events are passed over.
class CF6JsonFaceSearchNext : public CF6Message<CF6None, FACE_MATCH_RECORD> {
  public:
    CF6JsonFaceSearchNext(int32_t nToken, size_t nCount);
};

// "findClose"
class CF6JsonFaceSearchEnd : public CF6Message<CF6None, CF6None> {
  public:
    explicit CF6JsonFaceSearchEnd(int32_t nToken);
};
