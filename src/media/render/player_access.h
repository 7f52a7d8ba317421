// The way to the player. Both functions load it when that hasn't been done: call them only where it is needed.
#pragma once

#include "platform/player.h"

// From the file that the setting "player.library" names, else from the library's own folder. Null when it is missing;
// what needs it then fails with QVNET_ERROR_NOT_SUPPORTED.
IPlayer* GetPlayer();

// Null without a player.
const SpeechDecoder* GetSpeechCodec();
