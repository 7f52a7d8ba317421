#include "config/alarms/event_handler.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

namespace {

using Words = std::vector<uint32_t>;

std::span<uint8_t> BytesOf(Words& words) {
    return {reinterpret_cast<uint8_t*>(words.data()), words.size() * 4};
}

template <class Handler>
Handler MakeHandler() {
    Handler handler{};
    handler.dwActionMask = 0x2000 | 0x1000 | 0x400 | 0x1;  // the first stands for nothing
    handler.byAlarmOut[1] = handler.byAlarmOut[3] = 5;
    handler.byAlarmOut[15] = 1;
    handler.dwAlarmOutParam = 11;
    handler.byChannelA[0] = handler.byChannelB[1] = handler.byChannelC[31] = 1;
    handler.dwChannelAParam = 12;
    handler.stLink[0] = {13, 14};
    handler.stLink[16] = {15, 16};
    handler.dwParamA = 17;
    handler.byAlarmOutEx[2] = 1;
    handler.byParamB = 18;
    handler.byParamC = 19;
    handler.byParamD = 20;
    handler.byParamE = 21;
    handler.dwParamF = 22;
    handler.byParamG = 23;
    return handler;
}

TEST(EventHandler, HasAWideForm) {
    auto handler = MakeHandler<QVNET_EVENT_HANDLER>();
    handler.dwParamH = 24;
    Words words(92, 0);
    words[81] = words[88] = 0xAAAAAAAA;
    BuildEventHandler(BytesOf(words), {.nOutputs = 4, .bParamH = true}, handler);
    Words expected(92, 0);
    expected[0] = 1, expected[1] = 12, expected[2] = 1U << 31, expected[3] = 2;
    expected[4] = 0b1010, expected[5] = 11;
    expected[6] = 13, expected[7] = 14, expected[38] = 15, expected[39] = 16;
    expected[77] = expected[72] = expected[91] = 1;
    expected[81] = 0xAAAAAAAA;
    expected[82] = 22, expected[83] = 21, expected[84] = 23, expected[85] = 17, expected[86] = 18, expected[87] = 4;
    expected[88] = 0xAAAA1413, expected[89] = 24;
    EXPECT_EQ(words, expected);

    words[77] = 0xFFFFFFFF;
    QVNET_EVENT_HANDLER read{};
    ParseEventHandler(BytesOf(words), {.nOutputs = 4, .bParamH = true}, read);
    handler.dwActionMask &= kEventActions;
    handler.byAlarmOut[1] = handler.byAlarmOut[3] = 1;
    handler.byAlarmOut[15] = 0;
    EXPECT_EQ(std::memcmp(&read, &handler, sizeof(read)), 0);
}

TEST(EventHandler, HasANarrowForm) {
    const auto handler = MakeHandler<QVNET_EVENT_HANDLER_WIDE>();
    Words words(60, 0);
    BuildEventHandler(BytesOf(words), {.nChannels = 16, .bFurtherParams = false}, handler);
    Words expected(60, 0);
    expected[0] = 1, expected[1] = 12, expected[3] = 2, expected[4] = 0b1010 | 1U << 15, expected[5] = 11;
    expected[6] = 13, expected[7] = 14;
    expected[45] = expected[40] = expected[59] = 1;
    expected[53] = 17, expected[54] = 18, expected[55] = 4;
    EXPECT_EQ(words, expected);

    QVNET_EVENT_HANDLER_WIDE read{};
    ParseEventHandler(BytesOf(words), {.nLinks = 0}, read);
    EXPECT_EQ(read.dwActionMask, 0x1401U);
    EXPECT_EQ(read.stLink[0].dwType, 0U);
    EXPECT_EQ(read.byAlarmOut[15], 1);
}

TEST(EventHandler, KeepsWhatHasNotChanged) {
    Words expected(92, 0xAAAAAAAA);
    Words words = expected;
    const CHandlerScope scope{.nChannels = 8, .nOutputs = 4};
    QVNET_EVENT_HANDLER handler{};
    ParseEventHandler(BytesOf(words), scope, handler);
    handler.byAlarmOut[1] = 0;
    handler.dwActionMask &= ~1U;
    handler.byParamG = 1;
    BuildEventHandler(BytesOf(words), scope, handler);
    expected[4] = 0xAAAAAAA8, expected[77] = 0, expected[84] = 1;
    EXPECT_EQ(words, expected);
}

TEST(EventHandler, NeedsAllItsWords) {
    Words words(91, 1);
    QVNET_EVENT_HANDLER handler{};
    ParseEventHandler(BytesOf(words), {}, handler);
    EXPECT_EQ(handler.dwActionMask, 0U);
    BuildEventHandler(BytesOf(words), {}, handler);
    EXPECT_EQ(words, Words(91, 1));
}

}  // namespace
