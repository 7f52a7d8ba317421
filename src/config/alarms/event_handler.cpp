#include "config/alarms/event_handler.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <type_traits>

#include "config/tables/bit_mask.h"

static_assert(sizeof(QVNET_EVENT_HANDLER) == 512);
static_assert(offsetof(QVNET_EVENT_HANDLER, dwParamH) == 412);
static_assert(sizeof(QVNET_EVENT_HANDLER_WIDE) == 952);
static_assert(offsetof(QVNET_EVENT_HANDLER_WIDE, byParamG) == 440);

namespace {

// The number of a word in the two forms.
struct CPlace {
    uint8_t nWide;
    uint8_t nNarrow;
};
constexpr CPlace InBoth(uint32_t nWord) {
    return {static_cast<uint8_t>(nWord), static_cast<uint8_t>(nWord)};
}

// The word of each action, by its bit.
constexpr CPlace kActionWords[] = {
    {77, 45}, {70, 38}, {74, 42}, {76, 44}, {71, 39}, {75, 43}, {73, 41},
    {80, 48}, {78, 46}, {79, 47}, {72, 40}, {90, 58}, {91, 59},
};
static_assert(kEventActions == (1U << std::size(kActionWords)) - 1);

// The words of a handler, in one of the forms.
template <class Byte>
class CHandlerWords {
  public:
    explicit CHandlerWords(std::span<Byte> words) : m_words(words) {}

    bool IsValid() const { return m_words.size() == kWideHandler || m_words.size() == kNarrowHandler; }
    uint32_t GetLinks() const { return IsWide() ? 32 : 16; }

  protected:
    bool IsWide() const { return m_words.size() == kWideHandler; }
    Byte* At(CPlace place, size_t nByte = 0) {
        return m_words.data() + 4 * (IsWide() ? place.nWide : place.nNarrow) + nByte;
    }
    uint32_t Load(CPlace place) {
        uint32_t nWord = 0;
        std::memcpy(&nWord, At(place), sizeof(nWord));
        return nWord;
    }

  private:
    std::span<Byte> m_words;
};

struct CHandlerReader : CHandlerWords<const uint8_t> {
    using CHandlerWords::CHandlerWords;

    void Actions(uint32_t& dwMask) {
        dwMask = 0;
        for (size_t i = 0; i < std::size(kActionWords); ++i)
            if (Load(kActionWords[i]) != 0) dwMask |= 1U << i;
    }
    void Mask(CPlace place, std::span<uint8_t> list, uint32_t nEntries) { ReadMask(Load(place), list, nEntries); }
    template <class T>
    void Word(CPlace place, T& nValue) {
        nValue = static_cast<T>(Load(place));
    }
    void Byte(CPlace place, size_t nByte, uint8_t& nValue) { nValue = *At(place, nByte); }
};

struct CHandlerWriter : CHandlerWords<uint8_t> {
    using CHandlerWords::CHandlerWords;

    void Actions(uint32_t dwMask) {
        for (size_t i = 0; i < std::size(kActionWords); ++i) {
            const uint32_t nOn = dwMask >> i & 1;
            if ((Load(kActionWords[i]) != 0) != (nOn != 0)) Word(kActionWords[i], nOn);
        }
    }
    void Mask(CPlace place, std::span<const uint8_t> list, uint32_t nEntries) {
        Word(place, ChangeMask(Load(place), list, nEntries));
    }
    template <class T>
    void Word(CPlace place, T nValue) {
        const uint32_t nWord = nValue;
        if (static_cast<T>(Load(place)) != nValue) std::memcpy(At(place), &nWord, sizeof(nWord));
    }
    void Byte(CPlace place, size_t nByte, uint8_t nValue) { *At(place, nByte) = nValue; }
};

// The handler, word by word, for both directions.
template <class Words, class Handler>
void Carry(Words words, const CHandlerScope& scope, Handler& handler) {
    if (!words.IsValid()) return;
    words.Actions(handler.dwActionMask);
    words.Mask(InBoth(0), handler.byChannelA, scope.nChannels);
    words.Word(InBoth(1), handler.dwChannelAParam);
    words.Mask(InBoth(2), handler.byChannelC, scope.nChannels);
    words.Mask(InBoth(3), handler.byChannelB, scope.nChannels);
    words.Mask(InBoth(4), handler.byAlarmOut, scope.nOutputs);
    words.Word(InBoth(5), handler.dwAlarmOutParam);
    for (uint32_t i = 0; i < std::min(scope.nLinks, words.GetLinks()); ++i) {
        words.Word(InBoth(6 + 2 * i), handler.stLink[i].dwType);
        words.Word(InBoth(7 + 2 * i), handler.stLink[i].dwValue);
    }
    words.Word({85, 53}, handler.dwParamA);
    words.Word({86, 54}, handler.byParamB);
    words.Mask({87, 55}, handler.byAlarmOutEx, scope.nOutputs);
    if (scope.bFurtherParams) {
        words.Word({82, 50}, handler.dwParamF);
        words.Word({83, 51}, handler.byParamE);
        words.Word({84, 52}, handler.byParamG);
        words.Byte({88, 56}, 0, handler.byParamC);
        words.Byte({88, 56}, 1, handler.byParamD);
    }
    if constexpr (std::is_same_v<std::remove_const_t<Handler>, QVNET_EVENT_HANDLER>) {
        if (scope.bParamH) words.Word({89, 57}, handler.dwParamH);
    }
}

}  // namespace

void ParseEventHandler(std::span<const uint8_t> words, const CHandlerScope& scope, QVNET_EVENT_HANDLER& handler) {
    Carry(CHandlerReader(words), scope, handler);
}
void ParseEventHandler(std::span<const uint8_t> words, const CHandlerScope& scope, QVNET_EVENT_HANDLER_WIDE& handler) {
    Carry(CHandlerReader(words), scope, handler);
}
void BuildEventHandler(std::span<uint8_t> words, const CHandlerScope& scope, const QVNET_EVENT_HANDLER& handler) {
    Carry(CHandlerWriter(words), scope, handler);
}
void BuildEventHandler(std::span<uint8_t> words, const CHandlerScope& scope, const QVNET_EVENT_HANDLER_WIDE& handler) {
    Carry(CHandlerWriter(words), scope, handler);
}
