// The black and the red list of vehicles, which a gateway keeps as records of a small database.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/vehicle_lists.h"

// "RecordUpdater.insert", ".update" and ".remove", which need the input, and ".clear".
class CF6JsonDatabaseOperate : public CF6JsonParser {
  public:
    explicit CF6JsonDatabaseOperate(int32_t nList) : m_nList(nList) {}
    bool BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const override;

    const TRAFFIC_LIST_RECORD* m_pInput = nullptr;

  private:
    int32_t m_nList;
};

// "RecordUpdater.get" for a condition that names one record. For any other "RecordFinder.startFind", ".doFind" and
// ".stopFind": one object serves the whole search, which the device knows by a number that the object has drawn.
class CF6JsonDatabaseQuery : public CF6JsonParser {
  public:
    static constexpr size_t kPageSize = 16;  // what is asked for

    CF6JsonDatabaseQuery(int32_t nList, const TRAFFIC_LIST_CONDITION& condition);
    bool BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const override;
    // The output is an array of records. In a page, one that can't be read keeps its place.
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;

  private:
    int32_t m_nList;
    TRAFFIC_LIST_CONDITION m_condition;
    uint32_t m_nTransaction;
};
