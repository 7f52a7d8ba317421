#include "media/formats/picture_times.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <random>
#include <vector>

#include "runtime/date_time.h"

namespace {

uint32_t PackSecond(int64_t nSecond) {
    return PackDateTime(Time64ToDateTime(1'700'000'000 + nSecond, 0));
}

// When the recording shows each picture, in seconds.
std::vector<double> GetShownTimes(const CPictureTimes& times, uint32_t nAnnounced) {
    std::vector<PictureSteps> steps = times.GetSteps();
    if (steps.empty()) steps = {{times.GetCount(), std::chrono::microseconds(1'000'000 / nAnnounced)}};
    std::vector<double> shown;
    double time = 0;
    for (const PictureSteps& step : steps) {
        for (uint32_t i = 0; i < step.nCount; ++i, time += static_cast<double>(step.step.count()) / 1e6)
            shown.push_back(time);
    }
    return shown;
}

// A camera that announces one rate and sends another, and a clock that begins somewhere within a second.
struct Camera {
    const char* szName;
    uint32_t nAnnounced;
    std::function<double(double)> rate;               // at a time
    std::function<int64_t(double, int64_t)> clock{};  // what it shows instead, from the time and the true second
    double seconds = 600;
    double gapAt = 1e9;  // a loss of pictures
    double gap = 0;
    double tolerance = 0.3;
};

void PrintTo(const Camera& camera, std::ostream* pOut) {
    *pOut << camera.szName;
}

class PictureTimesTest : public testing::TestWithParam<Camera> {};

TEST_P(PictureTimesTest, ShowsThePicturesWhenTheyWereTaken) {
    const Camera& camera = GetParam();
    for (const double phase : {0.0, 0.37, 0.95}) {
        CPictureTimes times(camera.nAnnounced);
        std::vector<double> taken;
        bool bLost = false;
        size_t nTold = 0;
        double worstTold = 0;
        for (double time = 0; time < camera.seconds; time += 1 / camera.rate(time)) {
            if (time >= camera.gapAt && !bLost) time += camera.gap;
            const auto nSecond = static_cast<int64_t>(std::floor(time + phase + 1e-9));
            taken.push_back(time);
            const bool bTold = times.Add(PackSecond(camera.clock ? camera.clock(time + phase, nSecond) : nSecond),
                                         bLost || time < camera.gapAt);
            bLost = time >= camera.gapAt;
            for (; bTold && nTold < taken.size(); ++nTold) {
                const double told = static_cast<double>(times.GetTime(static_cast<uint32_t>(nTold)).count()) / 1e6;
                worstTold = std::max(worstTold, std::abs(told - taken[nTold]));
            }
        }
        const std::vector<double> shown = GetShownTimes(times, camera.nAnnounced);
        ASSERT_EQ(shown.size(), taken.size());
        double worst = 0;
        for (size_t i = 0; i < taken.size(); ++i)
            worst = std::max(worst, std::abs(shown[i] - taken[i]));
        EXPECT_LT(worst, camera.tolerance) << "phase " << phase;
        EXPECT_LT(worstTold, 0.2 + 1.0 / camera.nAnnounced) << "phase " << phase;
        EXPECT_LT(times.GetSteps().size(), 50U) << "even steps";
    }
}

const auto kConstant = [](double rate) { return [rate](double) { return rate; }; };

const Camera kCameras[] = {
    {"AsAnnounced", 25, kConstant(25)},
    {"HalfAPictureMore", 12, kConstant(12.5)},
    {"HalfAPictureLess", 8, kConstant(7.5)},
    {"Film", 30, kConstant(29.97)},
    {"HalfTheRate", 25, kConstant(12.5)},
    {"TwiceTheRate", 10, kConstant(20)},
    {"OneInASecond", 1, kConstant(1), {}, 600, 1e9, 0, 1.1},
    {"OneInTwoSeconds", 1, kConstant(0.5)},
    {"SlowerSoon", 25, [](double time) { return time < 4 ? 25.0 : 15.6; }},
    {"SlowAtNight", 25, [](double time) { return time > 100 && time < 400 ? 12.5 : 25.0; }},
    {"FastByDay", 10, [](double time) { return time < 100 ? 10.0 : 20.0; }},
    {"MuchFasterByDay", 5, [](double time) { return time < 100 ? 5.0 : 25.0; }, {}, 600, 1e9, 0, 0.5},
    {"AfterAJump", 25, kConstant(25), [](double, int64_t n) { return n < 50   ? n
                                                                     : n < 90 ? n + 3600
                                                                              : n - 7200; }},
    {"SlowAfterAJump", 25, kConstant(12.5), [](double, int64_t n) { return n < 50 ? n : n - 2; }},
    {"ClockThatStands", 25, kConstant(25), [](double, int64_t) { return 0; }},
    {"ClockThatStandsForAWhile", 25, kConstant(25), [](double, int64_t n) { return n < 50   ? n
                                                                                   : n < 57 ? 50
                                                                                            : n - 7; }},
    {"ClockThatStandsForASecond", 25, kConstant(25), [](double, int64_t n) { return n < 50 ? n : n - 1; }},
    {"ClockThatCatchesUp", 25, kConstant(25), [](double, int64_t n) { return n < 50 || n > 55 ? n : 50; }},
    {"Loss", 25, kConstant(25), {}, 600, 100.5, 20},
    {"LossAtHalfTheRate", 25, kConstant(12.5), {}, 600, 100.2, 3.3},
    {"ShortLoss", 25, kConstant(25), {}, 600, 100.3, 0.4},
};

INSTANTIATE_TEST_SUITE_P(Cameras, PictureTimesTest, testing::ValuesIn(kCameras),
                         [](const auto& test) { return std::string(test.param.szName); });

// The seconds of many devices hold a picture more and one less by turns.
TEST(PictureTimes, KeepsEvenStepsAtTheAnnouncedRate) {
    for (const uint32_t nRate : {5U, 15U, 25U, 30U}) {
        CPictureTimes times(nRate);
        for (int64_t nSecond = 0; nSecond < 600; ++nSecond) {
            for (uint32_t i = nSecond % 2 == 0 ? 1 : 0; i < nRate + nSecond % 2; ++i)
                times.Add(PackSecond(nSecond), true);
        }
        EXPECT_TRUE(times.GetSteps().empty()) << nRate;
    }
}

// A camera takes no pictures for a while, or they are held up on their way and get the time when they go on.
TEST(PictureTimes, LetsAnOddSecondAffectOnlyItself) {
    std::mt19937 random(1);
    const auto between = [&](double from, double to) { return std::uniform_real_distribution(from, to)(random); };
    for (int nRound = 0; nRound < 1000; ++nRound) {
        const bool bHeldUp = nRound % 2 == 0;
        const uint32_t nAnnounced = 10 + random() % 21;
        const double step = 1 / (nAnnounced * between(0.5, 1.2));
        const double odd = between(3, 10);
        const double end = odd + between(0.2, 1.8);
        const double phase = between(0, 1);
        CPictureTimes times(nAnnounced);
        std::vector<double> taken;
        for (double time = 0; time < 12; time += step) {
            const bool bOdd = time >= odd && time < end;
            if (bOdd && !bHeldUp) continue;
            taken.push_back(time);
            times.Add(PackSecond(static_cast<int64_t>(std::floor((bOdd ? end : time) + phase))), true);
        }
        const std::vector<double> shown = GetShownTimes(times, nAnnounced);
        ASSERT_EQ(shown.size(), taken.size());
        for (size_t i = 0; i < taken.size(); ++i) {
            const double tolerance = taken[i] > odd - 1 && taken[i] < end + 1 ? 2 : 0.7;
            ASSERT_NEAR(shown[i], taken[i], tolerance)
                << nAnnounced << " announced, 1 every " << step << " s, odd from " << odd << " to " << end
                << (bHeldUp ? ", held up" : ", none") << ", phase " << phase;
        }
    }
}

TEST(PictureTimes, TimesEveryPictureOfAnyStream) {
    std::mt19937 random(1);
    for (int nRound = 0; nRound < 200; ++nRound) {
        CPictureTimes times(random() % 4 * 10);
        int64_t nSecond = 0;
        for (int i = 0; i < 500; ++i) {
            if (random() % 8 == 0) nSecond += static_cast<int64_t>(random() % 9) - 3;
            if (random() % 99 == 0) nSecond += static_cast<int64_t>(random() % 100) - 50;
            times.Add(random() % 50 == 0 ? 0 : PackSecond(nSecond), random() % 20 != 0);
            EXPECT_GE(times.GetTime(times.GetCount() - 1).count(), 0);
        }
        uint32_t nCount = 0;
        for (const PictureSteps& step : times.GetSteps()) {
            EXPECT_GT(step.step.count(), 0);
            EXPECT_LT(step.step.count(), 200'000'000);
            nCount += step.nCount;
        }
        EXPECT_TRUE(nCount == times.GetCount() || nCount == 0) << nCount;
    }
}

}  // namespace
