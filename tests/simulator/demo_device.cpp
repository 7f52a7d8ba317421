#include "simulator/demo_device.h"

#include <condition_variable>
#include <mutex>
#include <vector>

#include "runtime/byte_writer.h"
#include "simulator/media_clips.h"

namespace {

constexpr uint32_t kPicturesPerSecond = 25;
constexpr uint32_t kHour = 3600;

// A few seconds of pictures and sound that go round and round.
class CLoop {
  public:
    CLoop() {
        constexpr uint8_t kSoundFrame = 0xF0;
        constexpr int kALaw = 14;
        const auto clip = media_test::MakeClip({.picture = {.nWidth = 320, .nHeight = 240},
                                                .nPictures = 100,
                                                .nKeyInterval = 25,
                                                .nSoundCodec = kALaw,
                                                .bTestCard = true});
        for (const media_test::Bytes& frame : clip.frames) {
            if (frame[4] != kSoundFrame) m_pictures.emplace_back();
            m_pictures.back().emplace_back(frame.begin(), frame.end());
        }
    }

    // The n-th picture of a stream that has begun at that second of the day, and its sound.
    std::string GetFrames(uint32_t nFirstSecond, uint32_t nPicture) const {
        const uint32_t nTime =
            PackDateTime(GetRecordingTime((nFirstSecond + nPicture / kPicturesPerSecond) % (24 * kHour)));
        const auto& frames = m_pictures[nPicture % m_pictures.size()];
        auto nSequence = static_cast<uint32_t>(nPicture * frames.size());
        std::string strBytes;
        for (std::string strFrame : frames) {
            CFieldWriter header(strFrame.data(), strFrame.size());
            header.U32At(8, ++nSequence);
            header.U32At(16, nTime);
            strBytes += strFrame;
        }
        return strBytes;
    }

  private:
    std::vector<std::vector<std::string>> m_pictures;  // the frames of each
};

const CLoop& GetLoop() {
    static const auto& loop = *new CLoop;  // devices may still stream while the process ends
    return loop;
}

// The pictures are there before the device listens: who logged in meanwhile would never see one.
CDeviceSettings MakeSettings(uint16_t nPort) {
    GetLoop();
    return {.nPort = nPort};
}

std::string MakeNetworkBlock(uint16_t nPort) {
    std::string strBlock(164, '\0');
    CFieldWriter block(strBlock.data(), strBlock.size());
    block.TextAt(8, 16, "simulator");
    block.U32At(24, 0x0100007F);  // 127.0.0.1
    block.U32At(28, 0x000000FF);  // 255.0.0.0
    block.U16At(66, nPort);
    return strBlock;
}

// Recording all day, on every day of the week.
std::string MakeWorkSheet(uint32_t nChannel) {
    constexpr size_t kPeriod = 28, kPeriodsOfDay = 6;
    std::string strSheet(4 + 7 * kPeriodsOfDay * kPeriod, '\0');
    CFieldWriter sheet(strSheet.data(), strSheet.size());
    sheet.U32At(0, nChannel);
    for (size_t nOffset = 4; nOffset < strSheet.size(); nOffset += kPeriodsOfDay * kPeriod) {
        sheet.U32At(nOffset, 1);
        sheet.U32At(nOffset + 16, 24);
    }
    return strSheet;
}

}  // namespace

CDemoDevice::CDemoDevice(uint16_t nPort, std::chrono::milliseconds alarmPeriod) : m_device(MakeSettings(nPort)) {
    constexpr uint16_t kALawTalk = 2;
    SetUpPictures();
    SetUpSettings();
    m_talk.OfferFormat(kALawTalk);
    m_alarmThread = std::jthread([this, alarmPeriod](const std::stop_token& stop) { RaiseAlarms(stop, alarmPeriod); });
}

void CDemoDevice::SetUpPictures() {
    constexpr uint32_t kSeconds = 12;
    m_device.SetLiveStream(
        {.nPerSecond = kPicturesPerSecond, .body = [](uint32_t n) { return GetLoop().GetFrames(6 * kHour, n); }});
    m_recordings.SetRules({.nPiece = 16384, .nPerSecond = 50});
    for (const uint32_t nStart : {1 * kHour, 3 * kHour, 5 * kHour}) {
        std::string strBytes;
        for (uint32_t n = 0; n < kSeconds * kPicturesPerSecond; ++n)
            strBytes += GetLoop().GetFrames(nStart, n);
        for (uint8_t nChannel = 0; nChannel < m_device.GetSettings().nChannels; ++nChannel)
            m_recordings.Add({.nChannel = nChannel, .nStart = nStart, .nSeconds = kSeconds, .strBytes = strBytes});
    }
}

void CDemoDevice::SetUpSettings() {
    const uint32_t nChannels = m_device.GetSettings().nChannels;
    m_device.SetConfig(2, MakeNetworkBlock(m_device.GetPort()));
    m_device.SetConfig(11, ":0|&&&&&&&&&&&&&&&&&&&&");
    m_device.SetConfig(13, std::string("\1\0\0\0", 4) + "&&&&&&eth0");
    m_device.SetConfig(14, std::string("\1\0\0\0", 4) + "&&&&&&0");
    m_device.SetConfig(123, std::string(16 * nChannels, '\0'));
    for (uint32_t i = 0; i < nChannels; ++i)
        m_device.SetConfig(125, MakeWorkSheet(i), 1 << 16 | (i + 1));

    m_device.SetF5("WIFI_ENABLE", R"({"nSize":24,"nCmd":1})");
    m_device.SetF5("WIFI_AUTO", R"({"nSize":24,"nCmd":1})");
    m_device.SetF5("WIFI_CONFIG", R"({"ifname":"wlan0","ssid":"Simulated","protocol":"WPA2","encryption":"AES"})");
    m_device.SetF6Config("General", R"({"LocalNo":1,"MachineName":"Simulated device"})");
}

void CDemoDevice::RaiseAlarms(const std::stop_token& stop, std::chrono::milliseconds period) {
    constexpr uint8_t kInputs = 1;
    std::mutex mutex;
    std::condition_variable_any never;
    std::unique_lock lock(mutex);
    for (char nOn = 1; !never.wait_for(lock, stop, period / 2, [&] { return stop.stop_requested(); }); nOn ^= 1)
        m_alarms.Send(kInputs, AlarmEvent(kInputs, {nOn, 0, 0, 0}));
}
