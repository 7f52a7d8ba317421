#include "media/render/player_access.h"

#include <sys/auxv.h>

#include "platform/player_loader.h"
#include "runtime/callback_wait.h"
#include "runtime/diagnostics.h"
#include "runtime/log_writer.h"
#include "runtime/settings.h"
#include "runtime/threads.h"

namespace {

void LogForPlayer(const char* szLine) {
    WriteLog("%s", szLine);
    DebugLine("[qvplaysdk] %s\n", szLine);
}

constexpr PlayerHost kHost{AX_OS::StartThread, CCallbackWait::Spend, LogForPlayer};

}  // namespace

IPlayer* GetPlayer() {
    // Whoever starts a program that has more rights than he must not choose what it loads.
    return LoadPlayer(getauxval(AT_SECURE) != 0 ? "" : GetSetting("player.library", ""), kHost);
}

const SpeechDecoder* GetSpeechCodec() {
    if (const SpeechDecoder* const pOther = GetSpeechDecoder()) return pOther;
    const IPlayer* const pPlayer = GetPlayer();
    return pPlayer ? &pPlayer->GetSpeechCodec() : nullptr;
}
