/*
 * Maps what an alarm sets off, and the schedules that arm it, between structs and JSON. The
 * linkage settings are plain tables built on GpiLinkage. The schedules need code, since the struct
 * has hours, minutes and seconds where the JSON has one number: ReadSection splits it and
 * WriteSection joins it again.
 */
#include "f5/analytics_linkage.h"

static_assert(sizeof(ALARMASSC_CFG) == 36);
static_assert(sizeof(ATM_GPI_ALARMASSC_CFG) == 44);
static_assert(sizeof(ALARMWORKSHEET_CFG) == 1176);
static_assert(sizeof(ATM_AUDIOWORKSHEET_CFG) == 1180);

namespace {

// --- Linkage

JSON_TABLE(GpiLinkage, ALARMASSC_CFG) = {
    FIELD(size), FIELD(bVoice), FIELD(bAlarmOutEn), FIELD(dwAlarmOut), FIELD(iAOLatch), FIELD(iRecLatch), FIELD(asschn),
};

// Takes over the fields of GpiLinkage and adds two, so a field added there reaches both this
// setting and ATM_GPI_ALARMASSC.
JSON_TABLE(Linkage, ALARMASSC_CFG) = {
    WHOLE("").Of<GpiLinkage>(),
    FIELD(bFtp),
    FIELD(bMail),
};

JSON_TABLE(GpiAssc, ATM_GPI_ALARMASSC_CFG) = {
    FIELD(enable),
    FIELD(polarity),
    FIELD(assc).Of<GpiLinkage>(),
};

// --- Schedules, whose times travel as seconds of the day

void SecondsToTimeSection(int32_t nStart, int32_t nEnd, WORKSHEET_SECTION& section) {
    // 30600 gives 8:30:00. Nothing is limited to a day: 86400 gives 24:00:00.
    section.startHour = nStart / 3600;
    section.startMinute = nStart % 3600 / 60;
    section.startSecond = nStart % 60;
    section.endHour = nEnd / 3600;
    section.endMinute = nEnd % 3600 / 60;
    section.endSecond = nEnd % 60;
}

// Whatever the application has put there, without overflow.
int32_t ToSeconds(int32_t nHour, int32_t nMinute, int32_t nSecond) {
    // Unsigned arithmetic wraps where signed overflow would be undefined. 8:30:00 gives 28800 +
    // 1800 + 0 = 30600.
    return static_cast<int32_t>(static_cast<uint32_t>(nHour) * 3600 + static_cast<uint32_t>(nMinute) * 60 +
                                static_cast<uint32_t>(nSecond));
}

void ReadSection(CJsonView value, WORKSHEET_SECTION& section) {
    // A missing start or end counts as 0, which is midnight.
    SecondsToTimeSection(value["star"].Or(0), value["end"].Or(0), section);
    value["en"].Get(section.en);
}

void WriteSection(CJsonRef place, const WORKSHEET_SECTION& section) {
    place["star"] = ToSeconds(section.startHour, section.startMinute, section.startSecond);
    place["end"] = ToSeconds(section.endHour, section.endMinute, section.endSecond);
    place["en"] = section.en;
}

JSON_TABLE(AlarmWorkSheet, ALARMWORKSHEET_CFG) = {
    FIELD(sec).By<ReadSection, WriteSection>(),
};

JSON_TABLE(AudioWorkSheet, ATM_AUDIOWORKSHEET_CFG) = {
    FIELD(iInterval),
    FIELD(sec).By<ReadSection, WriteSection>(),
};

}  // namespace

CJosnAlarmConfig::CJosnAlarmConfig() : CF5Setting("", kTable<Linkage>) {}
CJosnGPIAssc::CJosnGPIAssc() : CF5Setting("ATM_GPI_ALARMASSC", kTable<GpiAssc>) {}
CJsonAlarmWorkSheet::CJsonAlarmWorkSheet() : CF5Setting("", kTable<AlarmWorkSheet>) {}
CJsonAudioWorkSheet::CJsonAudioWorkSheet() : CF5Setting("ATM_AUDIOWORKSHEET", kTable<AudioWorkSheet>) {}
