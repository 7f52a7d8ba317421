#include "platform/speech_decoder.h"

#include <atomic>

namespace {
std::atomic<const SpeechDecoder*> g_pDecoder{nullptr};
}

void SetSpeechDecoder(const SpeechDecoder* pDecoder) {
    g_pDecoder = pDecoder;
}

const SpeechDecoder* GetSpeechDecoder() {
    return g_pDecoder;
}
