#include <cmath>
#include <future>

#include "api/api_test.h"
#include "simulator/talk_partner.h"
#include "simulator/test_desktop.h"

namespace {

using namespace media_test;
using testing::ElementsAre;

class Talk : public ApiTest {
  protected:
    ~Talk() override {
        QVNET_RecordStop();
        QVNET_Logout(m_lLoginID);
        EXPECT_THAT(m_device.GetFaults(), testing::IsEmpty());
    }

    int32_t Start(int32_t nChannel) { return QVNET_StartTalkV3(m_lLoginID, nChannel, OnSound, this); }
    void LeaveLoudspeakerAlone() const { QVNET_SetDeviceMode(m_lLoginID, QVNET_MODE_TALK_RELAY, nullptr); }
    void SetFormat(const QVNET_TALK_TYPE& format) const {
        EXPECT_EQ(QVNET_SetDeviceMode(m_lLoginID, QVNET_MODE_TALK_FORMAT, &format), 1);
    }

    // What the device has been told since the last call: the command, and the header bytes that matter.
    std::vector<std::string> TakeRequests() {
        SetValue(m_device, 0, "here");
        AskValue(m_lLoginID, 0);
        std::vector<std::string> lines;
        for (const CDeviceRequest& request : m_device.GetRequests()) {
            const auto at = [&](size_t nOffset) { return " " + std::to_string(request.Get8(nOffset)); };
            const std::string strSize = " +" + std::to_string(request.GetBody().size());
            if (request.GetCommand() == 0x1D) lines.push_back("1D" + at(8) + at(12) + at(13) + at(17) + strSize);
            if (request.GetCommand() == 0xC0) lines.push_back("C0" + at(8) + at(12));
        }
        m_device.ForgetRequests();
        return lines;
    }

    static void OnSound(int32_t lHandle, uint8_t* pData, uint32_t nLength, uint8_t nSource, void* pUser) {
        auto& test = *static_cast<Talk*>(pUser);
        const std::string strSound(pData, pData + nLength);
        if (nSource == QVNET_TALK_FROM_MICROPHONE) return test.m_events.Add("microphone " + strSound);
        if (strSound == "stop") QVNET_StopTalkEx(lHandle);
        test.m_events.Add(std::to_string(lHandle) + " " + strSound);
    }

    const CTestSoundCard m_card{MakeTone(80000)};
    CSimulatedDevice m_device;
    CTalkPartner m_partner{m_device};
    const int32_t m_lLoginID = LogIn(m_device);
};

TEST_F(Talk, GoesBothWays) {
    m_partner.OfferFormat(5, 2);
    const int32_t lHandle = Start(3);
    ASSERT_GT(lHandle, 0);
    const Bytes sound = Text(MakeStreamBody(1, 2500));
    EXPECT_EQ(QVNET_TalkSendData(lHandle, sound.data(), 2500), 2500);
    EXPECT_TRUE(Await([&] { return Text(m_partner.GetHeard(3)) == sound; }));
    for (const auto& [nLength, nError] : {std::pair(0, QVNET_ERROR_PARAMETER), {8193, QVNET_ERROR_SOUND_TOO_LONG}}) {
        EXPECT_EQ(QVNET_TalkSendData(lHandle, sound.data(), nLength), 0);
        EXPECT_EQ(QVNET_GetLastError(), nError);
    }

    m_partner.Speak(3, "hello");
    m_partner.Speak(9, "of no channel");
    m_partner.Speak(3, "stop");
    EXPECT_TRUE(m_events.AwaitEvent(std::to_string(lHandle) + " stop"));
    EXPECT_TRUE(m_events.Has(std::to_string(lHandle) + " hello"));
    EXPECT_TRUE(m_events.Has(std::to_string(lHandle) + " of no channel"));
    EXPECT_THAT(TakeRequests(), ElementsAre("1D 2 3 5 2 +0", "C0 3 1", "1D 2 3 2 0 +1040", "1D 2 3 2 0 +1040",
                                            "1D 2 3 2 0 +420", "1D 3 3 5 0 +0", "C0 3 0"));
    EXPECT_EQ(QVNET_StopTalkEx(lHandle), 0);
}

TEST_F(Talk, AMissedAnswerAboutFormatsCountsOnce) {
    m_partner.OfferFormat(5, 2);
    m_device.Disturb({0xA4, 10}, {.refusal = 1}, 1);
    for (const char* const szStart : {"1D 2 1 0 0 +0", "1D 2 1 5 2 +0"}) {
        QVNET_StopTalkEx(Start(1));
        EXPECT_EQ(TakeRequests().at(0), szStart);
    }
}

TEST_F(Talk, ARefusalTellsItsReason) {
    const std::pair<uint8_t, uint32_t> kCases[] = {{0, QVNET_ERROR_TALK_REFUSED},
                                                   {2, QVNET_ERROR_TALK_REFUSED_2},
                                                   {3, QVNET_ERROR_TALK_REFUSED_3},
                                                   {4, QVNET_ERROR_NO_RIGHT},
                                                   {5, QVNET_ERROR_FAILED}};
    for (const auto& [nResult, nError] : kCases) {
        m_partner.AnswerWith(nResult);
        EXPECT_EQ(Start(-1), 0);
        EXPECT_EQ(QVNET_GetLastError(), nError);
        EXPECT_THAT(TakeRequests(), ElementsAre("1D 2 0 0 0 +0", "C0 0 1", "1D 3 0 0 0 +0", "C0 0 0"));
    }
    uint8_t nSample = 0;
    EXPECT_EQ(QVNET_AudioDec(&nSample, 1), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(Start(255), 0);
}

TEST_F(Talk, ASecondOneTakesTheLoudspeakerButNoBusyChannel) {
    const int32_t lFirst = Start(1);
    const int32_t lSecond = Start(1);
    ASSERT_GT(lSecond, 0);
    EXPECT_EQ(QVNET_StopTalkEx(lFirst), 0);
    EXPECT_EQ(TakeRequests().size(), 6U);

    LeaveLoudspeakerAlone();
    EXPECT_EQ(Start(1), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_FAILED);
    EXPECT_THAT(TakeRequests(), testing::IsEmpty());
    m_partner.Speak(1, "still here");
    EXPECT_TRUE(m_events.AwaitEvent(std::to_string(lSecond) + " still here"));
}

TEST_F(Talk, TheAnswerToAStopIsNotThatToTheNextStart) {
    LeaveLoudspeakerAlone();
    for (const bool bAnswersStops : {true, false}) {
        std::atomic<uint8_t> nAnswer{CTalkPartner::kAccepted};
        m_device.On(0xC0, [&](const CDeviceRequest& request) {
            const bool bStart = request.Get8(12) == 1;
            if (!bStart && !bAnswersStops) return CFrames();
            return CFrames(CDeviceFrame(0xC0).Set8(8, bStart ? nAnswer.load() : CTalkPartner::kAccepted));
        });
        const int32_t lHandle = Start(0);
        ASSERT_GT(lHandle, 0);
        nAnswer = 3;
        m_device.Stall();
        QVNET_StopTalkEx(lHandle);
        auto refused = std::async(std::launch::async, [this] { return Start(0); });
        EXPECT_EQ(refused.wait_for(100ms), std::future_status::timeout);
        m_device.ReleaseAnswers();
        EXPECT_EQ(refused.get(), 0);
        nAnswer = CTalkPartner::kAccepted;
        const int32_t lLast = Start(0);
        EXPECT_GT(lLast, 0);
        QVNET_StopTalkEx(lLast);
        TakeRequests();
    }
}

// Then the next start waits for a while.
TEST_F(Talk, StartsAgainOnADeviceThatAnswersNeitherStopsNorFences) {
    CSimulatedDevice device;
    const CTalkPartner partner(device);
    device.On({0xA4, 7}, [](const CDeviceRequest&) { return CFrames(); });
    const int32_t lLoginID = LogIn(device);
    for (const uint32_t nWaitMs : {1000U, 5000U}) {  // the last is the default
        SetWaitTime(nWaitMs);
        for (int i = 0; i < 3; ++i) {
            const int32_t lHandle = QVNET_StartTalkV3(lLoginID, 0, OnSound, this);
            EXPECT_GT(lHandle, 0);
            QVNET_StopTalkEx(lHandle);
        }
    }
}

TEST_F(Talk, StartsGoOutOneAtATime) {
    LeaveLoudspeakerAlone();
    m_device.Disturb(0xC0, {.delay = 30ms});
    std::vector<std::future<int32_t>> starts;
    for (int i = 0; i < 6; ++i)
        starts.push_back(std::async(std::launch::async, [this, i] { return Start(i % 3); }));
    EXPECT_EQ(std::ranges::count_if(starts, [](auto& start) { return start.get() > 0; }), 3);
    const std::vector<std::string> requests = TakeRequests();
    ASSERT_EQ(requests.size(), 6U);
    for (size_t i = 0; i < requests.size(); i += 2)
        EXPECT_EQ(requests[i + 1], "C0 " + requests[i].substr(5, 1) + " 1");
}

TEST_F(Talk, EndsWithTheConnectionAndCanBeStartedAgain) {
    LeaveLoudspeakerAlone();
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    const int32_t lHandle = Start(0);
    m_device.DropLinks();
    ASSERT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID)));
    EXPECT_EQ(QVNET_StopTalkEx(lHandle), 0);
    EXPECT_GT(QVNET_StartTalkEx(m_lLoginID, nullptr, nullptr), 0);
}

// Of the tone at half the loudest.
testing::AssertionResult IsTone(const std::vector<int16_t>& samples, double dVolume = 1) {
    double dEnergy = 0;
    int nCrossings = 0;
    for (size_t i = samples.size() / 2; i < samples.size(); ++i) {
        dEnergy += double(samples[i]) * samples[i];
        nCrossings += samples[i - 1] < 0 && samples[i] >= 0;
    }
    const double dCount = static_cast<double>(samples.size()) / 2;
    const double dLevel = std::sqrt(2 * dEnergy / dCount) / 16384 / dVolume, dPitch = nCrossings * 8000 / dCount;
    if (dLevel > 0.6 && dLevel < 1.3 && dPitch > 400 && dPitch < 480) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "level " << dLevel << ", " << dPitch << " Hz";
}

TEST_F(Talk, TheMicrophoneReachesTheDeviceInEachEncodeType) {
    const struct {
        int32_t nType;
        uint8_t nSubType, nCodec;
        size_t nPayload, nSamples;
    } kCases[] = {{0, 0, 7, 640, 320},  {1, 0, 16, 640, 320}, {2, 0, 14, 320, 320},  {3, 0, 0, 27, 160},
                  {4, 0, 10, 320, 320}, {5, 2, 19, 160, 320}, {10, 3, 24, 200, 320}, {6, 0, 14, 320, 320}};
    ASSERT_EQ(QVNET_AudioBroadcastAddDev(m_lLoginID), 1);
    for (const auto& row : kCases) {
        SCOPED_TRACE(row.nType);
        SetFormat({row.nType, 16, 8000, row.nSubType, {}});
        const int32_t lHandle = Start(0);
        m_device.ForgetRequests();
        ASSERT_EQ(QVNET_RecordStart(), 1);
        const size_t nFrames = 1600 / row.nSamples;
        Bytes sound;
        for (size_t i = 1; i <= nFrames; ++i) {
            const CDeviceRequest request = m_device.WaitFor(0x1D, i);
            const std::string& strFrame = request.GetBody();
            ASSERT_EQ(strFrame.size(), 36 + row.nPayload + 8);
            EXPECT_EQ(Text(strFrame.substr(24, 4)), (Bytes{0x83, 1, row.nCodec, 2}));
            EXPECT_EQ(request.Get8(13), 0);
            EXPECT_TRUE(m_events.AwaitEvent("microphone " + strFrame));
            Append(sound, Text(strFrame.substr(36, row.nPayload)));
        }
        EXPECT_EQ(QVNET_RecordStop(), 1);
        QVNET_StopTalkEx(lHandle);
        TakeRequests();
        EXPECT_TRUE(IsTone(row.nType <= 1 ? ToSamples(sound) : DecodeSound(sound, row.nCodec)));
    }
}

TEST_F(Talk, ARefusedOneLeavesTheMicrophoneOfTheOthersAlone) {
    CSimulatedDevice other;
    CTalkPartner(other).AnswerWith(0);
    const int32_t lOther = LogIn(other);
    const QVNET_TALK_TYPE aLaw{2, 16, 8000, 0, {}}, muLaw{4, 16, 8000, 0, {}};
    SetFormat(aLaw);
    LeaveLoudspeakerAlone();
    QVNET_SetDeviceMode(lOther, QVNET_MODE_TALK_FORMAT, &muLaw);
    QVNET_SetDeviceMode(lOther, QVNET_MODE_TALK_RELAY, nullptr);
    ASSERT_GT(Start(0), 0);
    EXPECT_EQ(QVNET_StartTalkEx(lOther, nullptr, nullptr), 0);

    QVNET_AudioBroadcastAddDev(m_lLoginID);
    m_device.ForgetRequests();
    ASSERT_EQ(QVNET_RecordStart(), 1);
    EXPECT_EQ(m_device.WaitFor(0x1D).GetBody().at(26), 14);
}

TEST_F(Talk, CleanUpForgetsTheBroadcastList) {
    QVNET_AudioBroadcastAddDev(m_lLoginID);
    ASSERT_EQ(QVNET_RecordStart(), 1);
    QVNET_Cleanup();
    QVNET_Init(nullptr, nullptr);
    EXPECT_EQ(QVNET_RecordStop(), 0);
    ASSERT_EQ(LogIn(m_device), m_lLoginID);
    const auto onSound = [](int32_t, uint8_t*, uint32_t, uint8_t, void* pUser) {
        static_cast<CEvents*>(pUser)->Add("microphone");
    };
    const int32_t lHandle = QVNET_StartTalkEx(m_lLoginID, onSound, &m_events);
    ASSERT_EQ(QVNET_RecordStart(), 1);
    EXPECT_TRUE(m_events.AwaitEvent("microphone", 2));
    QVNET_StopTalkEx(lHandle);
    EXPECT_EQ(TakeRequests().size(), 4U) << "the start and the stop";
}

TEST_F(Talk, PlaysWhatItIsGivenAtItsVolume) {
    const int32_t lHandle = Start(0);
    ASSERT_EQ(QVNET_SetAudioClientVolume(lHandle, 50), 1);
    Bytes samples;
    for (const int16_t nSample : MakeTone(16000))
        samples.push_back(static_cast<uint8_t>(nSample / 256 + 128));
    EXPECT_EQ(QVNET_AudioDec(samples.data(), 16000), 1);
    EXPECT_EQ(samples[0], 0);
    ASSERT_TRUE(Await([&] { return m_card.GetPlayed().size() >= 2000; }));
    std::vector<int16_t> played = m_card.GetPlayed();
    played.resize(2000);
    EXPECT_TRUE(IsTone(played, 0.5));
}

TEST_F(Talk, ListsTheFormatsOfAChannel) {
    m_device.SetF5("CHANNEL_TALK_LIST", R"({"nSupportNum":70,"type":[{"encodeType":2},{"dwSampleRate":16000}]})",
                   {{"nChannel", 2}});
    QVNET_CHANNEL_TALK_LIST list;
    ASSERT_EQ(QVNET_ChannelTalkInfo(m_lLoginID, 2, &list), 1);
    EXPECT_EQ(std::tuple(list.nSupportNum, list.type[0].encodeType, list.type[1].dwSampleRate),
              std::tuple(70, 2, 16000U));
}

TEST(TalkEncoders, KeepToTheirBuffers) {
    const Bytes input{0x11, 0x22, 0x00, 0x80, 0x55};
    uint32_t nIn = 5, nOut = 9;
    Bytes output(10);
    EXPECT_EQ(uint32_t(QVNET_AudioEncode(0, input.data(), &nIn, output.data(), &nOut)), QVNET_ERROR_BUFFER_TOO_SMALL);
    EXPECT_EQ(QVNET_AudioEncode(0, input.data(), &nIn, output.data(), &nOut), 0);
    EXPECT_EQ(output, (Bytes{0, 0, 1, 0xF0, 7, 2, 2, 0, 0x22, 0x80}));
    EXPECT_EQ(std::pair(nIn, nOut), std::pair(0U, 10U));
    nIn = 200000;
    EXPECT_EQ(uint32_t(QVNET_AudioEncode(0, input.data(), &nIn, output.data(), &nOut)), QVNET_ERROR_SOUND_TOO_LONG);
    EXPECT_EQ(nIn, 131054U);

    nIn = 5;
    const auto format = [&](uint32_t nRate) {
        return uint32_t(QVNET_AudioFormatQV(input.data(), &nIn, output.data(), &nOut, {0, {}, 1, 16, nRate}));
    };
    EXPECT_EQ(format(16000), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(format(8000), QVNET_ERROR_BUFFER_TOO_SMALL);
    output = Bytes(nOut);
    ASSERT_EQ(format(8000), 1U);
    ASSERT_EQ(nOut, 46U);
    EXPECT_EQ(Bytes(&output[24], &output[28]), (Bytes{0x83, 1, 14, 2}));
    EXPECT_EQ(Bytes(&output[36], &output[39]), (Bytes{0xB4, 0x2A, 'q'}));
}

}  // namespace
