// When pictures are seen and sounds are heard in a recording, by an independent player.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "media/formats/mp4_recorder.h"
#include "media/mp4_reader.h"
#include "media/player.h"

namespace {

using media_test::Bytes;
using testing::DoubleNear;
using testing::ElementsAre;

constexpr uint8_t kALaw = 14;

// A second of the camera's life, and what it sends of it: pictures that carry whole seconds, and blocks of 40 ms of
// sound that beeps at given times.
class Mp4TimesTest : public testing::Test {
  protected:
    void SetUp() override {
        if (!media_test::HasPlayer()) GTEST_SKIP() << "no player on this machine";
        ASSERT_EQ(m_recorder.Open(m_strPath.c_str()), 1);
    }

    void Write(const Bytes& frame) { ASSERT_EQ(m_recorder.WriteFrame(frame.data(), frame.size()), 0); }

    void SendSound(double time) {
        constexpr size_t kBlock = 320;
        Bytes block(kBlock, 0xD5);
        for (const double beep : m_beeps) {
            for (size_t i = 0; i < kBlock; ++i) {
                const double since = time + static_cast<double>(i) / 8000 - beep;
                if (since >= 0 && since < 0.05) block[i] = i / 4 % 2 == 0 ? 0xAA : 0x2A;  // as loud as it gets
            }
        }
        Write(media_test::Sound(++m_nSequence, kALaw, 2, block));
    }

    media_test::TestFolder m_folder;
    std::string m_strPath = m_folder / "gate.mp4";
    CMp4Recorder m_recorder;
    uint32_t m_nSequence = 0;
    std::vector<double> m_beeps;
};

TEST_F(Mp4TimesTest, HearsEachSoundOnceAndInTime) {
    m_beeps = {0, 1, 1.8};
    const Bytes picture{0, 0, 0, 1, 0x65, 1, 2, 3};
    for (int i = 0; i < 50; ++i) {
        Write(media_test::KeyPicture(++m_nSequence, picture));
        SendSound(i * 0.04);
    }
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_THAT(media_test::BeepTimes(m_strPath),
                ElementsAre(DoubleNear(0, 0.03), DoubleNear(1, 0.03), DoubleNear(1.8, 0.03)));
}

}  // namespace
