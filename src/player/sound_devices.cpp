#include "player/sound_devices.h"

#include <algorithm>
#include <cerrno>

#include "platform/player.h"

namespace {

constexpr uint32_t kBufferMicroseconds = 1000000;
constexpr uint32_t kPeriodMicroseconds = 20000;
constexpr uint32_t kStartMs = 80;  // collected before the device begins to play, so that a late block leaves no gap
constexpr size_t kMostUnheardSeconds = 3;
constexpr size_t kLongDelayMs = 300;  // more than what is given to the device before its time
constexpr std::chrono::milliseconds kLongestBurst(1200);

// ALSA reports to the standard error, which is the application's, unless the calling thread says otherwise.
class CQuietAlsa {
  public:
    CQuietAlsa()
        : m_pBefore(snd_lib_error_set_local([](const char*, int, const char*, int, const char*, va_list) {})) {}
    ~CQuietAlsa() { snd_lib_error_set_local(m_pBefore); }
    CQuietAlsa(const CQuietAlsa&) = delete;
    CQuietAlsa& operator=(const CQuietAlsa&) = delete;

  private:
    const snd_local_error_handler_t m_pBefore;
};

PcmPtr OpenDevice(snd_pcm_stream_t eDirection) {
    const CQuietAlsa quiet;
    snd_pcm_t* pDevice = nullptr;
    return PcmPtr(snd_pcm_open(&pDevice, "default", eDirection, SND_PCM_NONBLOCK) < 0 ? nullptr : pDevice);
}

bool SetFormat(snd_pcm_t* pDevice, uint32_t nSampleRate) {
    const CQuietAlsa quiet;
    snd_pcm_hw_params_t* pParams = nullptr;
    snd_pcm_hw_params_alloca(&pParams);
    if (snd_pcm_hw_params_any(pDevice, pParams) < 0 ||
        snd_pcm_hw_params_set_access(pDevice, pParams, SND_PCM_ACCESS_RW_INTERLEAVED) < 0 ||
        snd_pcm_hw_params_set_format(pDevice, pParams, SND_PCM_FORMAT_S16) < 0 ||
        snd_pcm_hw_params_set_channels(pDevice, pParams, 1) < 0 ||
        snd_pcm_hw_params_set_rate(pDevice, pParams, nSampleRate, 0) < 0) {
        return false;
    }
    // Wishes: the device's own sizes will do too.
    unsigned int nPeriod = kPeriodMicroseconds;
    unsigned int nBuffer = kBufferMicroseconds;
    snd_pcm_hw_params_set_period_time_near(pDevice, pParams, &nPeriod, nullptr);
    snd_pcm_hw_params_set_buffer_time_near(pDevice, pParams, &nBuffer, nullptr);
    return snd_pcm_hw_params(pDevice, pParams) >= 0;
}

snd_pcm_uframes_t GetBufferSize(snd_pcm_t* pDevice) {
    snd_pcm_uframes_t nBuffer = 0;
    snd_pcm_uframes_t nPeriod = 0;
    return snd_pcm_get_params(pDevice, &nBuffer, &nPeriod) < 0 ? 0 : nBuffer;
}

void DelayStart(snd_pcm_t* pDevice, uint32_t nSampleRate, snd_pcm_uframes_t nBuffer) {
    snd_pcm_sw_params_t* pParams = nullptr;
    snd_pcm_sw_params_alloca(&pParams);
    if (nBuffer == 0 || snd_pcm_sw_params_current(pDevice, pParams) < 0) return;
    const snd_pcm_uframes_t nStart = nSampleRate * kStartMs / 1000;
    snd_pcm_sw_params_set_start_threshold(pDevice, pParams, std::min(nStart, nBuffer));
    snd_pcm_sw_params(pDevice, pParams);
}

// Reads or writes, once more after the device has run dry or over. The number of samples, or -1.
template <class Transfer>
ptrdiff_t TransferSamples(snd_pcm_t* pDevice, Transfer transfer) {
    const CQuietAlsa quiet;
    snd_pcm_sframes_t nCount = transfer();
    if (nCount < 0 && nCount != -EAGAIN && snd_pcm_prepare(pDevice) >= 0) nCount = transfer();
    return nCount == -EAGAIN ? 0 : std::max<ptrdiff_t>(nCount, -1);
}

}  // namespace

bool CSoundDelay::IsForGood(bool bTooMuchWaits) {
    const auto now = std::chrono::steady_clock::now();
    const bool bForGood = bTooMuchWaits && now - m_lastInTime > kLongestBurst;
    if (!bTooMuchWaits || bForGood) m_lastInTime = now;
    return bForGood;
}

bool CSpeaker::Open() {
    m_pDevice = OpenDevice(SND_PCM_STREAM_PLAYBACK);
    return m_pDevice != nullptr;
}

void CSpeaker::Play(std::span<const int16_t> samples, uint32_t nSampleRate, uint32_t nVolume, bool bLive) {
    if (nSampleRate != m_nSampleRate) {
        Silence();
        m_nSampleRate = nSampleRate;
        m_bReady = SetFormat(m_pDevice.get(), nSampleRate);
        m_nBufferSize = m_bReady ? GetBufferSize(m_pDevice.get()) : 0;
        if (m_bReady) DelayStart(m_pDevice.get(), nSampleRate, m_nBufferSize);
    }
    if (!m_bReady) return;
    const size_t nUnheard = CountUnheard();
    const size_t nLongDelay = nSampleRate * kLongDelayMs / 1000;
    if (nUnheard > kMostUnheardSeconds * nSampleRate) {
        Silence();
    } else if (bLive && m_delay.IsForGood(nUnheard > nLongDelay)) {
        m_nSurplus = nUnheard - nLongDelay / 2;
    }
    if (m_nSurplus > 0) {
        m_nSurplus -= std::min(m_nSurplus, samples.size());
        return;
    }
    for (const int16_t nSample : samples)
        m_waiting.push_back(static_cast<int16_t>(int64_t{nSample} * nVolume / IPlayPort::kMaxVolume));
    Refill();
}

bool CSpeaker::Refill() {
    while (!m_waiting.empty()) {
        const ptrdiff_t nTaken = TransferSamples(
            m_pDevice.get(), [this] { return snd_pcm_writei(m_pDevice.get(), m_waiting.data(), m_waiting.size()); });
        if (nTaken == 0) return true;
        m_waiting.erase(m_waiting.begin(), nTaken < 0 ? m_waiting.end() : m_waiting.begin() + nTaken);
    }
    return false;
}

size_t CSpeaker::CountUnheard() const {
    const snd_pcm_sframes_t nRoom = snd_pcm_avail_update(m_pDevice.get());
    if (nRoom < 0) return m_waiting.size();  // it has run dry
    return m_waiting.size() + m_nBufferSize - std::min(static_cast<size_t>(nRoom), m_nBufferSize);
}

void CSpeaker::Silence() {
    m_waiting.clear();
    m_nSurplus = 0;
    if (!m_bReady) return;
    snd_pcm_drop(m_pDevice.get());
    snd_pcm_prepare(m_pDevice.get());
}

bool CMicrophone::Open(uint32_t nSampleRate) {
    m_pDevice = OpenDevice(SND_PCM_STREAM_CAPTURE);
    return m_pDevice && SetFormat(m_pDevice.get(), nSampleRate);
}

ptrdiff_t CMicrophone::Read(std::span<int16_t> samples) {
    return TransferSamples(m_pDevice.get(),
                           [&] { return snd_pcm_readi(m_pDevice.get(), samples.data(), samples.size()); });
}
