// Runs a simulated device, to try the library without a real one:
//
//     device_simulator [port]
//
// It listens on 127.0.0.1, says how to log in, and runs until it is interrupted. It has live pictures with sound,
// recordings, alarms and a few settings: names, clock, network, Wi-Fi, and when it records. Reading others fails.
#include <charconv>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <exception>
#include <system_error>

#include "simulator/demo_device.h"

namespace {

int Run(uint16_t nPort) {
    // Blocked before the device starts its thread, so that only the wait below gets them.
    sigset_t ends;
    sigemptyset(&ends);
    sigaddset(&ends, SIGINT);
    sigaddset(&ends, SIGTERM);
    pthread_sigmask(SIG_BLOCK, &ends, nullptr);

    CDemoDevice demo(nPort);
    const CSimulatedDevice& device = demo.GetDevice();
    const CDeviceSettings& settings = device.GetSettings();
    std::printf("A device listens on 127.0.0.1 port %u. User: %s, password: %s\n", device.GetPort(),
                settings.strUser.c_str(), settings.strPassword.c_str());
    std::fflush(stdout);
    int nSignal = 0;
    sigwait(&ends, &nSignal);
    return 0;
}

}  // namespace

int main(int nArguments, char** pArguments) {
    uint16_t nPort = 0;
    if (nArguments > 1) {
        const char* const szPort = pArguments[1];
        const char* const szEnd = szPort + std::strlen(szPort);
        const auto [szRest, error] = std::from_chars(szPort, szEnd, nPort);
        if (error != std::errc() || szRest != szEnd || nArguments > 2) {
            std::fprintf(stderr, "Usage: %s [port]\n", pArguments[0]);
            return 2;
        }
    }
    try {
        return Run(nPort);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "The device can't start: %s\n", error.what());
        return 1;
    }
}
