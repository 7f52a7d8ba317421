// When pictures are seen and sounds are heard in a recording, by an independent player.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "media/formats/mp4_recorder.h"
#include "media/mp4_reader.h"
#include "media/player.h"
#include "runtime/date_time.h"

namespace {

using media_test::BeepTimes;
using media_test::Bytes;
using media_test::PictureTimes;
using testing::DoubleNear;
using testing::ElementsAre;

constexpr uint8_t kALaw = 14;

// Sends what a camera sees and hears: pictures that carry whole seconds, and blocks of 40 ms of sound that beeps at
// given times.
class Mp4TimesTest : public testing::Test {
  protected:
    void SetUp() override {
        if (!media_test::HasPlayer()) GTEST_SKIP() << "no player on this machine";
        const std::string strPicture = media_test::Output(
            "ffmpeg -nostdin -v error -f lavfi -i color=size=64x64 -frames:v 1 -pix_fmt yuv420p -c:v libx264 -f h264 "
            "-");
        m_picture.assign(strPicture.begin(), strPicture.end());
        ASSERT_EQ(m_recorder.Open(m_strPath.c_str()), 1);
    }

    void Write(const Bytes& frame) { ASSERT_EQ(m_recorder.WriteFrame(frame.data(), frame.size()), 0); }

    // The clock's seconds begin somewhere between the recording's.
    uint32_t PackSecond(double time) const {
        if (time >= m_heldFrom && time < m_heldTo) time = m_heldTo;
        return PackDateTime(Time64ToDateTime(1'700'000'000 + static_cast<int64_t>(std::floor(time + 0.4)), 0));
    }

    void SendPicture(double time) {
        Write(media_test::Frame{0xFD, ++m_nSequence, {0x81, 0, 2, m_nAnnounced}, m_picture, PackSecond(time)}.Make());
    }

    void SendSound(double time) {
        constexpr size_t kBlock = 320;
        Bytes block(kBlock, 0xD5);
        for (size_t i = 0; i < kBlock; ++i) {
            const double now = time + static_cast<double>(i) / 8000;
            for (const double beep : m_beeps) {
                if (now >= beep && now < beep + 0.05) block[i] = i / 4 % 2 == 0 ? 0xAA : 0x2A;  // as loud as it gets
            }
        }
        Write(media_test::Frame{0xF0, ++m_nSequence, {0x83, 1, kALaw, 2}, block, PackSecond(time)}.Make());
    }

    // Both in the order of time.
    void Send(double from, double to, double rate, double soundFrom = 0, double soundTo = 1e9) {
        double sound = from;
        for (int i = 0; from + i / rate < to - 1e-6; ++i) {
            SendPicture(from + i / rate);
            for (; sound < std::min(from + (i + 1) / rate, to) - 1e-6; sound += 0.04) {
                if (sound >= soundFrom && sound < soundTo) SendSound(sound);
            }
        }
    }

    media_test::TestFolder m_folder;
    std::string m_strPath = m_folder / "gate.mp4";
    CMp4Recorder m_recorder;
    Bytes m_picture;
    uint8_t m_nAnnounced = 25;
    uint32_t m_nSequence = 0;
    std::vector<double> m_beeps;
    // What is sent in between gets its time only at the end.
    double m_heldFrom = 0;
    double m_heldTo = 0;
};

TEST_F(Mp4TimesTest, HearsEachSoundOnceAndInTime) {
    m_beeps = {0, 1, 1.8};
    Send(0, 2, 25);
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_THAT(BeepTimes(m_strPath), ElementsAre(DoubleNear(0, 0.03), DoubleNear(1, 0.03), DoubleNear(1.8, 0.03)));
}

TEST_F(Mp4TimesTest, KeepsPicturesAndSoundTogetherAtEveryRate) {
    for (const uint8_t nAnnounced : {12, 25}) {
        m_nAnnounced = nAnnounced;
        m_beeps = {300, 599};
        ASSERT_EQ(m_recorder.Open(m_strPath.c_str()), 1);
        Send(0, 600, 12.5);
        EXPECT_EQ(m_recorder.Close(), 1);
        const std::vector<double> pictures = PictureTimes(m_strPath);
        ASSERT_EQ(pictures.size(), 7500U);
        EXPECT_NEAR(pictures[1], 0.08, 0.01);
        EXPECT_NEAR(pictures[3750], 300, 0.1);
        EXPECT_NEAR(pictures[7499], 599.92, 0.1);
        EXPECT_THAT(BeepTimes(m_strPath), ElementsAre(DoubleNear(300, 0.03), DoubleNear(599, 0.03)));
    }
}

TEST_F(Mp4TimesTest, KeepsPicturesAndSoundTogetherAfterAnOddSecond) {
    m_beeps = {3, 11, 19};
    const auto expectTogether = [&] {
        EXPECT_EQ(m_recorder.Close(), 1);
        EXPECT_NEAR(PictureTimes(m_strPath).back(), 19.96, 0.3);
        EXPECT_THAT(BeepTimes(m_strPath), ElementsAre(DoubleNear(3, 0.03), DoubleNear(11, 0.3), DoubleNear(19, 0.3)));
    };
    m_heldFrom = 6.4;
    m_heldTo = 7.6;
    Send(0, 20, 25);
    expectTogether();

    m_heldTo = 0;
    ASSERT_EQ(m_recorder.Open(m_strPath.c_str()), 1);
    Send(0, 6.8, 25);
    for (double time = 6.8; time < 7.9 - 1e-6; time += 0.04)
        SendSound(time);  // the camera takes no pictures
    Send(7.9, 20, 25);
    expectTogether();
}

TEST_F(Mp4TimesTest, GivesLateSoundTheTimeOfThePictures) {
    m_nAnnounced = 12;
    m_beeps = {3.5, 9, 14};
    Send(0, 15, 12.5, 3.4, 8);  // begins late, and pauses
    Send(15, 15.02, 12.5);
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_THAT(BeepTimes(m_strPath), ElementsAre(DoubleNear(3.5, 0.1)));
}

// AAC is taken as it comes: what is missing is filled with whole frames of silence.
TEST_F(Mp4TimesTest, GivesLateAacTheTimeOfThePictures) {
    const std::string strFile = m_folder / "sound";
    for (const int nChannels : {1, 2}) {
        EXPECT_EQ(
            media_test::Output(
                "ffmpeg -nostdin -v error -y -f lavfi -i \"aevalsrc='lt(mod(t,1),0.05)*sin(6000*t)+0.02*random(0)'"
                ":s=16000:d=2\" -ac " +
                std::to_string(nChannels) + " -c:a aac -f adts " + strFile),
            "");
        const std::vector<Bytes> frames = media_test::SplitAdts(media_test::ReadFile(strFile));
        ASSERT_EQ(m_recorder.Open(m_strPath.c_str()), 1);
        Send(0, 4, 25, 1e9);
        for (size_t i = 0; i < frames.size(); ++i) {
            const double time = 4 + static_cast<double>(i) * 0.064;
            SendPicture(time);
            Write(media_test::Sound(++m_nSequence, 26, 4, frames[i], static_cast<uint8_t>(nChannels)));
        }
        EXPECT_EQ(m_recorder.Close(), 1);
        // The encoder has added a frame before the first.
        EXPECT_THAT(BeepTimes(m_strPath), ElementsAre(DoubleNear(4.064, 0.1), DoubleNear(5.064, 0.1)));
    }
}

TEST_F(Mp4TimesTest, WaitsForWhatIsMissing) {
    m_beeps = {5, 30.3, 39};
    Send(0, 10, 25);
    m_nSequence = 0;  // the device has been connected anew
    Send(30.2, 40, 25);
    EXPECT_EQ(m_recorder.Close(), 1);
    const std::vector<double> pictures = PictureTimes(m_strPath);
    ASSERT_EQ(pictures.size(), 495U);
    EXPECT_NEAR(pictures[249], 9.96, 0.01);
    EXPECT_NEAR(pictures[250], 30.2, 0.1);
    EXPECT_NEAR(pictures[494], 39.96, 0.1);
    EXPECT_THAT(BeepTimes(m_strPath), ElementsAre(DoubleNear(5, 0.03), DoubleNear(30.3, 0.1), DoubleNear(39, 0.1)));
}

TEST_F(Mp4TimesTest, ShowsAPictureUntilTheNextOneWhileSoundGoesOn) {
    m_beeps = {1, 7.9, 14};
    Send(0, 2, 25);
    for (double time = 2; time < 12 - 1e-6; time += 0.04)
        SendSound(time);
    Send(12, 15, 25);
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_NEAR(PictureTimes(m_strPath).at(50), 12, 0.05);
    EXPECT_THAT(BeepTimes(m_strPath), ElementsAre(DoubleNear(1, 0.03), DoubleNear(7.9, 0.03), DoubleNear(14, 0.03)));
}

TEST_F(Mp4TimesTest, ShowsAPictureForHours) {
    Send(0, 2, 25);
    for (int nSecond = 2; nSecond < 7202; ++nSecond)
        SendSound(nSecond);
    Send(7202, 7204, 25);
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_NEAR(PictureTimes(m_strPath).at(50), 7202, 0.1);
}

// As in recordings that are put together second by second.
TEST_F(Mp4TimesTest, HearsSoundInTimeThatComesBehindItsPictures) {
    m_beeps = {1, 4, 8.5};
    for (int nSecond = 0; nSecond < 10; ++nSecond) {
        Send(nSecond, nSecond + 1, 25, 1e9);
        for (int i = 0; i < 25; ++i)
            SendSound(nSecond + i * 0.04);
    }
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_THAT(BeepTimes(m_strPath), ElementsAre(DoubleNear(1, 0.03), DoubleNear(4, 0.03), DoubleNear(8.5, 0.03)));
}

TEST_F(Mp4TimesTest, HearsSoundInTimeThatComesBeforeItsPictures) {
    m_beeps = {1.5, 4, 8.5};
    for (int nSecond = 0; nSecond < 10; ++nSecond) {
        for (int i = 0; i < 25; ++i)
            SendSound(nSecond + i * 0.04);
        Send(nSecond, nSecond + 1, 25, 1e9);
    }
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_THAT(BeepTimes(m_strPath), ElementsAre(DoubleNear(1.5, 0.1), DoubleNear(4, 0.1), DoubleNear(8.5, 0.1)));
}

TEST_F(Mp4TimesTest, LetsSoundOutlastThePictures) {
    m_beeps = {1, 7.9};
    Send(0, 2, 25);
    for (double time = 2; time < 8 - 1e-6; time += 0.04)
        SendSound(time);
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_NEAR(PictureTimes(m_strPath).at(25), 1, 0.01);
    EXPECT_THAT(BeepTimes(m_strPath), ElementsAre(DoubleNear(1, 0.03), DoubleNear(7.9, 0.03)));
}

}  // namespace
