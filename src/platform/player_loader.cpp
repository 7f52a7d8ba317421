#include "platform/player_loader.h"

#include <dlfcn.h>

#include <cinttypes>
#include <cstdio>
#include <fstream>
#include <map>
#include <mutex>

namespace {

constexpr const char* kPlayerFile = "libqvplaysdk.so";

struct LoadedPlayers {
    std::mutex mutex;
    std::map<std::string, IPlayer*> byPath;  // one, unless the path is changed while the process runs
    uint32_t nDeviceVersion = 0;
};

LoadedPlayers& Loaded() {
    static auto* const pLoaded = new LoadedPlayers;
    return *pLoaded;
}

// Where the file with this code lies, with the last slash; empty when that is unknown. The name that the dynamic loader
// remembers won't do: it may be relative to a working directory that has changed since.
std::string GetOwnFolder() {
    const auto nHere = reinterpret_cast<uintptr_t>(&GetOwnFolder);
    std::ifstream mappings("/proc/self/maps");
    for (std::string strLine; std::getline(mappings, strLine);) {
        uintptr_t nBegin = 0;
        uintptr_t nEnd = 0;
        if (std::sscanf(strLine.c_str(), "%" SCNxPTR "-%" SCNxPTR, &nBegin, &nEnd) != 2) continue;
        const size_t nPath = strLine.find('/');
        if (nHere >= nBegin && nHere < nEnd && nPath != std::string::npos) {
            return strLine.substr(nPath, strLine.rfind('/') + 1 - nPath);
        }
    }
    return {};
}

IPlayer* OpenPlayer(const std::string& strFile, const PlayerHost& host) {
    void* const hLibrary = dlopen(strFile.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!hLibrary) {
        host.Log((std::string("the player can't be loaded: ") + dlerror()).c_str());
        return nullptr;
    }
    const auto pGetPlayer = reinterpret_cast<decltype(&QVPLAY_GetPlayer)>(dlsym(hLibrary, "QVPLAY_GetPlayer"));
    IPlayer* const pPlayer = pGetPlayer ? pGetPlayer(kPlayerInterfaceVersion, &host) : nullptr;
    if (!pPlayer) {
        host.Log((strFile + " is not the player of this library").c_str());
        dlclose(hLibrary);
    }
    return pPlayer;
}

}  // namespace

IPlayer* LoadPlayer(const std::string& strPath, const PlayerHost& host) {
    // Loading takes a while, and a login that meanwhile leaves its number must not wait for it.
    static auto* const pLoading = new std::mutex;
    std::lock_guard loading(*pLoading);
    LoadedPlayers& loaded = Loaded();
    std::unique_lock lock(loaded.mutex);
    if (const auto it = loaded.byPath.find(strPath); it != loaded.byPath.end()) return it->second;
    lock.unlock();

    IPlayer* const pPlayer = OpenPlayer(strPath.empty() ? GetOwnFolder() + kPlayerFile : strPath, host);
    if (!pPlayer) return nullptr;
    lock.lock();
    pPlayer->SetDeviceVersion(loaded.nDeviceVersion);
    return loaded.byPath[strPath] = pPlayer;
}

void SetPlayerDeviceVersion(uint32_t nVersion) {
    LoadedPlayers& loaded = Loaded();
    std::lock_guard lock(loaded.mutex);
    loaded.nDeviceVersion = nVersion;
    for (const auto& [strPath, pPlayer] : loaded.byPath)
        pPlayer->SetDeviceVersion(nVersion);
}

void ShutdownPlayer() {
    std::unique_lock lock(Loaded().mutex);
    const auto players = Loaded().byPath;
    lock.unlock();
    for (const auto& [strPath, pPlayer] : players)
        pPlayer->Shutdown();
}
