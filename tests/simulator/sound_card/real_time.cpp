// A plugin for ALSA: a loudspeaker that takes its time, as a real one does. What has been heard so far goes to a file.
//
//     pcm.name { type real_time file "heard" }
#define PIC  // its headers ask for this in a library
extern "C" {
#include <alsa/asoundlib.h>
#include <alsa/pcm_external.h>
}

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <vector>

namespace {

using Clock = std::chrono::steady_clock;

// Must stay at its address from opening to Close, because the plugin inside it points back to it
// and to its callbacks.
struct Loudspeaker {
    snd_pcm_ioplug_t plugin{};
    snd_pcm_ioplug_callback_t callbacks{};
    std::FILE* pFile = nullptr;
    std::vector<int16_t> samples;  // since it was prepared
    size_t nHeard = 0;
    std::optional<Clock::time_point> start;
};

Loudspeaker& Get(snd_pcm_ioplug_t* pPlugin) {
    return *static_cast<Loudspeaker*>(pPlugin->private_data);
}

// False when all has been heard, and more should have been.
bool Listen(Loudspeaker& speaker) {
    // Before Start no time runs, so nothing is due.
    if (!speaker.start) return true;
    const std::chrono::duration<double> time = Clock::now() - *speaker.start;
    // One channel makes a frame one sample: at 8000 Hz, 4000 are due after half a second.
    const auto nDue = static_cast<size_t>(time.count() * speaker.plugin.rate);
    // No more can be heard than was taken. With 4000 due and 3000 there, the file gets the samples
    // up to 3000 and the result is false.
    const size_t nHeard = std::min(nDue, speaker.samples.size());
    std::fwrite(&speaker.samples[speaker.nHeard], sizeof(int16_t), nHeard - speaker.nHeard, speaker.pFile);
    // Lets a test read what has been heard while the sound still plays.
    std::fflush(speaker.pFile);
    speaker.nHeard = nHeard;
    return nHeard == nDue;
}

int Prepare(snd_pcm_ioplug_t* pPlugin) {
    // Counting starts again from 0, but the file stays open, so the next sound follows the last
    // one in it.
    Get(pPlugin).samples.clear();
    Get(pPlugin).nHeard = 0;
    Get(pPlugin).start.reset();
    return 0;
}

int Start(snd_pcm_ioplug_t* pPlugin) {
    Get(pPlugin).start = Clock::now();
    return 0;
}

int Stop(snd_pcm_ioplug_t* pPlugin) {
    // Brings the file up to this moment; samples not yet due don't get into it here.
    Listen(Get(pPlugin));
    return 0;
}

snd_pcm_sframes_t GetPosition(snd_pcm_ioplug_t* pPlugin) {
    // Tells ALSA of an underrun, after which the application has to prepare the device again.
    if (!Listen(Get(pPlugin))) return -EPIPE;
    // ALSA wants the place in its ring buffer: 5000 heard with a buffer of 4096 gives 904.
    return static_cast<snd_pcm_sframes_t>(Get(pPlugin).nHeard % pPlugin->buffer_size);
}

snd_pcm_sframes_t Take(snd_pcm_ioplug_t* pPlugin, const snd_pcm_channel_area_t* pAreas, snd_pcm_uframes_t nOffset,
                       snd_pcm_uframes_t nSize) {
    // The area's start is given in bits, hence the 16 of a sample.
    const auto* const pSamples = static_cast<const int16_t*>(pAreas->addr) + pAreas->first / 16 + nOffset;
    // Copied, because ALSA reuses the buffer. Taking doesn't wait; the time passes only in Listen.
    Get(pPlugin).samples.insert(Get(pPlugin).samples.end(), pSamples, pSamples + nSize);
    return static_cast<snd_pcm_sframes_t>(nSize);
}

int Close(snd_pcm_ioplug_t* pPlugin) {
    std::fclose(Get(pPlugin).pFile);
    // The plugin structure is part of the speaker, so neither may be used after this.
    delete &Get(pPlugin);
    return 0;
}

}  // namespace

extern "C" {

SND_PCM_PLUGIN_DEFINE_FUNC(real_time) {
    snd_config_t* pFile = nullptr;
    const char* szFile = nullptr;
    // Comes before the speaker is made, so a bad configuration leaves nothing to free.
    if (snd_config_search(conf, "file", &pFile) < 0 || snd_config_get_string(pFile, &szFile) < 0) return -EINVAL;
    auto* const pSpeaker = new Loudspeaker;
    pSpeaker->pFile = std::fopen(szFile, "w");
    pSpeaker->plugin.version = SND_PCM_IOPLUG_VERSION;
    pSpeaker->plugin.name = "a loudspeaker for tests";
    pSpeaker->callbacks.start = Start;
    pSpeaker->callbacks.stop = Stop;
    pSpeaker->callbacks.pointer = GetPosition;
    pSpeaker->callbacks.transfer = Take;
    pSpeaker->callbacks.close = Close;
    pSpeaker->callbacks.prepare = Prepare;
    pSpeaker->plugin.callback = &pSpeaker->callbacks;
    pSpeaker->plugin.private_data = pSpeaker;
    pSpeaker->plugin.poll_fd = -1;
    const int nResult = snd_pcm_ioplug_create(&pSpeaker->plugin, name, stream, mode);
    if (nResult < 0) return nResult;
    const unsigned int access = SND_PCM_ACCESS_RW_INTERLEAVED;
    const unsigned int format = SND_PCM_FORMAT_S16;
    snd_pcm_ioplug_set_param_list(&pSpeaker->plugin, SND_PCM_IOPLUG_HW_ACCESS, 1, &access);
    snd_pcm_ioplug_set_param_list(&pSpeaker->plugin, SND_PCM_IOPLUG_HW_FORMAT, 1, &format);
    // Listen and Take count on a single channel of 16-bit samples.
    snd_pcm_ioplug_set_param_minmax(&pSpeaker->plugin, SND_PCM_IOPLUG_HW_CHANNELS, 1, 1);
    snd_pcm_ioplug_set_param_minmax(&pSpeaker->plugin, SND_PCM_IOPLUG_HW_RATE, 4000, 48000);
    snd_pcm_ioplug_set_param_minmax(&pSpeaker->plugin, SND_PCM_IOPLUG_HW_PERIOD_BYTES, 64, 1 << 16);
    snd_pcm_ioplug_set_param_minmax(&pSpeaker->plugin, SND_PCM_IOPLUG_HW_BUFFER_BYTES, 1024, 1 << 20);
    *pcmp = pSpeaker->plugin.pcm;
    return 0;
}
SND_PCM_PLUGIN_SYMBOL(real_time)

}  // extern "C"
