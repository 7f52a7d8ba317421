#include "f6/vehicle_lists.h"

#include <algorithm>

#include "f6/f6_fields.h"
#include "runtime/public_time.h"
#include "runtime/text.h"

static_assert(sizeof(TRAFFIC_LIST_RECORD) == 416);
static_assert(sizeof(TRAFFIC_LIST_CONDITION) == 168);

namespace {

constexpr CJsonWord kControlledTypes[] = {
    {"OverdueNoCheck", 0}, {"BrigandageCar", 1}, {"CausetroubleEscape", 2}, {"Breaking", 3}};
constexpr CJsonWord kPlateColors[] = {
    {"BluebottomWhiteText", 0}, {"YellowbottomBlackText", 1}, {"BlackBottomWhiteText", 2}};
constexpr CJsonWord kPlateTypes[] = {{"PersonalCar", 0}, {"OfficialCar", 1}, {"WarCar", 2}};
constexpr CJsonWord kVehicleTypes[] = {{"LargeCar", 1},
                                       {"MicroCar", 2},
                                       {"EmbassyCar", 3},
                                       {"MarginalCar", 4},
                                       {"AreaoutCar", 5},
                                       {"ForeignCar", 6},
                                       {"DualTriWheelMotorcycle", 7},
                                       {"LightMotorcycle", 8},
                                       {"EmbassyMotorcycle", 9},
                                       {"MarginalMotorcycle", 10},
                                       {"AreaoutMotorcycle", 11},
                                       {"ForeignMotorcycle", 12},
                                       {"FarmTransmitCar", 13},
                                       {"Tractor", 14},
                                       {"Trailer", 15},
                                       {"CoachCar", 16},
                                       {"CoachMotorcycle", 17},
                                       {"TrialCar", 18},
                                       {"TrialMotorcycle", 19},
                                       {"TemporaryEntryCar", 20},
                                       {"TemporaryEntryMotorcycle", 21},
                                       {"TemporarySteerCar", 22}};

void ReadCreateTime(CJsonView value, DateTime& time) {
    if (value.IsInteger()) time = ToPublicTime(Time64ToDateTime(value.Or(int64_t{0}), 0));
}

// The date and the time of day are read apart: a fault in one doesn't spoil the other.
void ReadTime(CJsonView value, DateTime& time) {
    time = ToPublicTime(ParseDateTimeText(value.Or("")));
}

void ReadColor(CJsonView value, int32_t& nColor) {
    nColor = ColorNameToIndex(value.Or(""));
}

void WriteColor(CJsonRef place, const int32_t& nColor) {
    place = ColorIndexToName(nColor, true);
}

// The owner and the plate go out without their last byte when they fill their fields.
void WriteText(CJsonRef place, const char (&szField)[32]) {
    char szText[sizeof(szField)];
    SafeStrCopy(szText, szField);
    place = szText;
}

JSON_TABLE(Record, TRAFFIC_LIST_RECORD) = {
    Needs("RecNo"),
    FIELD_AS("RecNo", nRecNo).ReadOnly(),
    FIELD_AS("CreateTime", stCreateTime).By<ReadCreateTime, nullptr>(),
    FIELD_AS("ControlledType", nControlledType).Words(kControlledTypes, 4, "Other"),
    FIELD_AS("BeginTime", stBeginTime).By<ReadTime, SetJsonDateTime>(),
    FIELD_AS("CancelTime", stCancelTime).By<ReadTime, SetJsonDateTime>(),
    FIELD_AS("MasterOfCar", szMasterOfCar).By<GetJsonString<32>, WriteText>(),
    FIELD_AS("PlateNumber", szPlateNumber).By<GetJsonString<32>, WriteText>(),
    FIELD_AS("PlateColor", nPlateColor).Words(kPlateColors, 0, "BluebottomWhiteText"),
    FIELD_AS("PlateType", nPlateType).Words(kPlateTypes, 0, "PersonalCar"),
    FIELD_AS("VehicleColor", nVehicleColor).By<ReadColor, WriteColor>(),
    FIELD_AS("VehicleType", nVehicleType).Words(kVehicleTypes, 0, "LargeCar"),
};

const char* GetListName(int32_t nList) {
    return nList == QVNET_VEHICLE_BLACK_LIST ? "TrafficBlackList" : "TrafficRedList";
}

}  // namespace

bool CF6JsonDatabaseOperate::BuildJson(std::string& strText, std::string_view strMethod, int32_t) const {
    const bool bUpdate = strMethod == "RecordUpdater.update";
    const bool bRecord = bUpdate || strMethod == "RecordUpdater.insert";
    const bool bNumber = bUpdate || strMethod == "RecordUpdater.remove";
    if (bRecord || bNumber ? !m_pInput : strMethod != "RecordUpdater.clear") return false;
    CJson request;
    const CJsonRef params = request["params"];
    params["name"] = GetListName(m_nList);
    if (bNumber) params["recno"] = m_pInput->nRecNo;
    if (bRecord) WriteFields(params["record"], *m_pInput, kTable<Record>);
    BuildF6Request(request, strText, strMethod, -1);
    return true;
}

CF6JsonDatabaseQuery::CF6JsonDatabaseQuery(int32_t nList, const TRAFFIC_LIST_CONDITION& condition)
    : m_nList(nList), m_condition(condition), m_nTransaction(NextSequenceNo()) {}

bool CF6JsonDatabaseQuery::BuildJson(std::string& strText, std::string_view strMethod, int32_t) const {
    CJson request;
    const CJsonRef params = request["params"];  // stays null for the stop
    if (strMethod == "RecordUpdater.get") {
        params["name"] = GetListName(m_nList);
        params["recno"] = m_condition.nRecNo;
    } else if (strMethod == "RecordFinder.startFind") {
        params["name"] = GetListName(m_nList);
        if (m_condition.nKind == QVNET_VEHICLE_FIND_ALL) {
            params["condition"]["RapidQuery"] = true;
        } else {
            WriteText(params["condition"]["PlateNumberVague"], m_condition.szPlateNumber);
        }
    } else if (strMethod == "RecordFinder.doFind") {
        params["count"] = kPageSize;
    } else if (strMethod != "RecordFinder.stopFind") {
        return false;
    }
    if (strMethod.starts_with("RecordFinder.")) request["transaction"] = m_nTransaction;
    BuildF6Request(request, strText, strMethod, -1);
    return true;
}

bool CF6JsonDatabaseQuery::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    nOutLength = 0;
    std::ranges::fill(out, uint8_t{0});
    const std::span records(reinterpret_cast<TRAFFIC_LIST_RECORD*>(out.data()),
                            out.size() / sizeof(TRAFFIC_LIST_RECORD));
    CJson reply;
    if (records.empty() || !reply.Parse(strReply)) return false;
    const CJsonView params = reply.View()["params"];
    if (!params.IsObject()) return false;

    if (m_condition.nKind == QVNET_VEHICLE_FIND_BY_NUMBER) {
        if (!ReadFields(params["record"], records[0], kTable<Record>)) return false;
        nOutLength = sizeof(TRAFFIC_LIST_RECORD);
        return true;
    }
    const CJsonView page = params["records"];
    if (!page.IsArray()) return params["found"].Or(int64_t{0}) == 0;
    const size_t nCount = std::min(page.GetSize(), records.size());
    for (size_t i = 0; i < nCount; ++i)
        ReadFields(page[i], records[i], kTable<Record>);
    nOutLength = nCount * sizeof(TRAFFIC_LIST_RECORD);
    return true;
}
