// Loads the player on first need. Once loaded it stays.
#pragma once

#include <cstdint>
#include <string>

#include "platform/player.h"

// The player in that file; with an empty path the one in this library's own folder. Null when it can't be loaded.
IPlayer* LoadPlayer(const std::string& strPath, const PlayerHost& host);

// These two load nothing.
void SetPlayerDeviceVersion(uint32_t nVersion);  // kept for a player that is loaded later
void ShutdownPlayer();
