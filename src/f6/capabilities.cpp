#include "f6/capabilities.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <string>

static_assert(sizeof(F6_GLOBAL_CAPS) == 4356);

namespace {

// In the order of their numbers.
constexpr std::string_view kGroups[] = {"devVideoInput", "fileStream", "devVideoAnalyse", "eventManager",
                                        "devComm",       "netApp",     "FaceAlignment"};

void ReadGroups(CJsonView reply, F6_GLOBAL_CAPS& caps) {
    const CJsonView names = reply["params"]["caps"];
    for (size_t i = 0; i < names.GetSize(); ++i) {
        const auto it = std::ranges::find(kGroups, names[i].Or(""));
        if (it != std::end(kGroups)) caps.byGroup[it - std::begin(kGroups)] = 1;
    }
}

JSON_TABLE(GlobalCaps, F6_GLOBAL_CAPS) = {
    NeedsArray("params.caps"),
    CODE(ReadGroups, nullptr),
};

JSON_TABLE(Speech, char) = {
    WHOLE("params.content"),
};

}  // namespace

CF6JsonCommon::CF6JsonCommon() : CF6Message({.bSendsChannel = true}) {}
CF6GlobalCaps::CF6GlobalCaps() : CF6Message({.reply = kTable<GlobalCaps>}) {}
CF6JsonSpeakTTS::CF6JsonSpeakTTS() : CF6Message({.request = kTable<Speech>}) {}

bool CF6JsonCommon::ParseJson(std::string_view, std::span<uint8_t>, size_t& nOutLength) {
    nOutLength = 0;
    return true;
}

bool CF6GlobalCaps::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    const bool bRead = CF6Message::ParseJson(strReply, out, nOutLength);
    // A device that answers speaks F6, whatever it says.
    static_assert(offsetof(F6_GLOBAL_CAPS, nSupport) == 0);
    if (out.size() == sizeof(F6_GLOBAL_CAPS)) out[0] = 1;
    return bRead;
}
