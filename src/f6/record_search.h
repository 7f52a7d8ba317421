// The search for recordings: it is opened with a condition, gives its records page by page, and is closed.
#pragma once

#include <cstddef>
#include <cstdint>

#include "f6/f6_message.h"
#include "qvnet/record_search.h"

// "mediaFileFind.findFile": gives the id of the search.
class CF6JsonFindFile : public CF6Message<RecordQueryParam, int32_t> {
  public:
    CF6JsonFindFile();
};

struct RECORD_FIND_NEXT {
    int32_t nFinderId;
    int32_t nCount;
};

// "mediaFileFind.findNextFile": fills an array of records. One that lacks a member is passed over.
class CF6JsonFindNext : public CF6Message<RECORD_FIND_NEXT, RecordFileInfo> {
  public:
    CF6JsonFindNext();
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;

    size_t m_nReceived = 0;  // the records of the last reply, read or not
};

// "mediaFileFind.close", by the id.
class CF6JsonFindClose : public CF6Message<int32_t, CF6None> {
  public:
    CF6JsonFindClose();
};

// "workDirectory.getBitmapEx"
class CF6JsonFindRecodeExistByMonth : public CF6Message<RECORD_MONTH_CONDITION, RECORD_MONTH_DAYS> {
  public:
    CF6JsonFindRecodeExistByMonth();
};
