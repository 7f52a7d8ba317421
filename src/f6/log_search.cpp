#include "f6/log_search.h"

#include <algorithm>
#include <iterator>
#include <type_traits>

#include "f6/f6_fields.h"

static_assert(sizeof(LOG_FIND_CONDITION) == 1960);
static_assert(sizeof(LOG_ITEM) == 5836 && sizeof(LOG_FIND_RESULT) == 5837028);

namespace {

constexpr const char* kLogTypes[] = {"Information", "Excetion", "Operation", "Configuration", "Alarms"};  // from 1
constexpr CJsonWord kOrders[] = {{"Ascent", 0}, {"Descent", 1}};

void WriteTypes(CJsonRef object, const LOG_FIND_CONDITION& condition) {
    for (size_t i = 0; i < std::size(condition.nType) && condition.nType[i] > 0; ++i) {
        if (condition.nType[i] <= std::ssize(kLogTypes)) object["Types"].At(i) = kLogTypes[condition.nType[i] - 1];
    }
}

JSON_TABLE(Condition, LOG_FIND_CONDITION) = {
    FIELD_AS("StartTime", stStartTime).By<nullptr, SetJsonDateTime>(),
    FIELD_AS("EndTime", stEndTime).By<nullptr, SetJsonDateTime>(),
    FIELD_AS("StartNo", nStartNo).IfSet(),
    FIELD_AS("Users", szUser).IfSet(),
    CODE(nullptr, WriteTypes),
    FIELD_AS("DetailKey", szDetailKey).IfSet(),
    FIELD_AS("DetailValue", szDetailValue).IfSet(),
    FIELD_AS("Translate", nTranslate),
    FIELD_AS("Order", nOrder).Words(kOrders),
    FIELD_AS("Location", nLocation),
};

JSON_TABLE(Start, LOG_FIND_CONDITION) = {
    WHOLE("params.condition").Of<Condition>(),
};

JSON_TABLE(Token, int64_t) = {
    NeedsTrue("result"),
    Needs("params.token"),
    WHOLE("params.token"),
};

void ReadChannel(CJsonView value, int32_t& nChannel) {
    nChannel = value.IsString() ? TextToInt(value.Or("")) : value.Or(int32_t{0});
}

JSON_TABLE(Item, LOG_ITEM) = {
    FIELD_AS("Time", stTime).By<GetJsonDateTime, nullptr>(),
    FIELD_AS("Even", szEvent).WholeOrEmpty(),
    FIELD_AS("loginAs", szLoginAs).WholeOrEmpty(),
    FIELD_AS("User", szUser),
    FIELD_AS("Type", szType).WholeOrEmpty(),
    FIELD_AS("Detail.Type", szDetailType),
    FIELD_AS("Detail.Address", szDetailAddress),
    FIELD_AS("Detail.Channel", nDetailChannel).By<ReadChannel, nullptr>(),
};

JSON_TABLE(Page, LOG_FIND_RESULT) = {
    Needs("result"),
    Needs("params.found"),
    FIELD_AS("params.found", nFound),
    FIELD_AS("params.items", stItem).Of<Item>(),
};

}  // namespace

CF6GetLogStart::CF6GetLogStart() : CF6Message({.request = kTable<Start>, .reply = kTable<Token>}) {}

CF6GetLogNext::CF6GetLogNext(int64_t nToken, int32_t nCount) : CF6Message({.reply = kTable<Page>}) {
    Member("params.token") = nToken;
    Member("params.count") = std::min<int32_t>(nCount, std::extent_v<decltype(LOG_FIND_RESULT::stItem)>);
}

CF6GetLogStop::CF6GetLogStop(int64_t nToken) : CF6Message(CTables()) {
    Member("params.token") = nToken;
}
