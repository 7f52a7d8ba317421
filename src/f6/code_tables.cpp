#include "f6/code_tables.h"

#include <algorithm>
#include <iterator>
#include <span>

static_assert(std::size(kAlarmTypes) == 111);
static_assert(std::size(kResolutions) == 64);

namespace {

int32_t CodeOf(std::string_view strName, std::span<const CJsonWord> words, int32_t nOther) {
    const auto it = std::ranges::find(words, strName, &CJsonWord::szWord);
    return it == words.end() ? nOther : it->nCode;
}

const char* NameOf(int32_t nCode, std::span<const CJsonWord> words, const char* szOther) {
    const auto it = std::ranges::find(words, nCode, &CJsonWord::nCode);
    return it == words.end() ? szOther : it->szWord;
}

bool Contains(std::string_view strText, std::string_view strPart) {
    return strText.find(strPart) != std::string_view::npos;
}

}  // namespace

int32_t AlarmNameToCode(std::string_view strName) {
    return CodeOf(strName, kAlarmTypes, 0);
}
const char* AlarmCodeToName(int32_t nCode) {
    return NameOf(nCode, kAlarmTypes, "All");
}
int32_t ColorNameToCode(std::string_view strName) {
    return CodeOf(strName, kColors, 0);
}
int32_t ResolutionNameToCode(std::string_view strName) {
    return CodeOf(strName, kResolutions, 0);
}
int32_t VideoCodecNameToCode(std::string_view strName) {
    return CodeOf(strName, kVideoCodecs, 7);
}
const char* VideoCodecCodeToName(int32_t nCode) {
    return NameOf(nCode, kVideoCodecs, "H.264");
}
int32_t AudioCodecNameToCode(std::string_view strName) {
    return CodeOf(strName, kAudioCodecs, 0);
}
const char* AudioCodecCodeToName(int32_t nCode) {
    return NameOf(nCode, kAudioCodecs, "G.711A");
}
int32_t H264ProfileNameToCode(std::string_view strName) {
    return CodeOf(strName, kH264Profiles, 0);
}
const char* H264ProfileCodeToName(int32_t nCode) {
    return NameOf(nCode, kH264Profiles, "Baseline");
}
int32_t RefModeNameToCode(std::string_view strName) {
    return CodeOf(strName, kRefModes, 0);
}
int32_t TempKindNameToCode(std::string_view strName) {
    return CodeOf(strName, kTempKinds, 0);
}
int32_t TempConditionNameToCode(std::string_view strName) {
    return CodeOf(strName, kTempConditions, 0);
}

int32_t DataTypeNameToCode(std::string_view strName) {
    if (Contains(strName, "float") || Contains(strName, "double")) return 1;
    if (!Contains(strName, "str")) return 0;
    if (strName == "string/time") return 4;
    return strName == "string/datetime" ? 3 : 2;
}
