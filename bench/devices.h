// What the benchmarks of the exported functions share: devices in a process of their own, and the login.
#pragma once

#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "platform/file_descriptor.h"
#include "qvnet/login.h"
#include "simulator/device_settings.h"

// Runs a function in a new process, which stays as long as this object. The function starts the devices and returns
// their ports. To be made before any thread.
template <class Ports>
class CDeviceProcess {
  public:
    explicit CDeviceProcess(Ports (*pStart)()) {
        const rlimit files{4096, 4096};
        setrlimit(RLIMIT_NOFILE, &files);
        int pipes[2];
        if (pipe(pipes) != 0 || (m_nProcess = fork()) < 0) std::abort();
        const CFileDescriptor reader(pipes[0]), writer(pipes[1]);
        if (m_nProcess == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            m_ports = pStart();
            if (write(writer.Get(), &m_ports, sizeof(m_ports)) != sizeof(m_ports)) std::abort();
            for (;;)
                pause();
        }
        if (read(reader.Get(), &m_ports, sizeof(m_ports)) != sizeof(m_ports)) std::abort();
    }
    ~CDeviceProcess() { kill(m_nProcess, SIGKILL); }
    CDeviceProcess(const CDeviceProcess&) = delete;
    CDeviceProcess& operator=(const CDeviceProcess&) = delete;

    const Ports& GetPorts() const { return m_ports; }

  private:
    pid_t m_nProcess = 0;
    Ports m_ports{};
};

inline int32_t LogIn(uint16_t nPort) {
    const CDeviceSettings settings;
    int32_t nError = 0;
    const int32_t lLoginID =
        QVNET_Login("127.0.0.1", nPort, settings.strUser.c_str(), settings.strPassword.c_str(), nullptr, &nError);
    if (lLoginID > 0) return lLoginID;
    std::fprintf(stderr, "a login has failed for reason %d\n", nError);
    std::exit(1);
}
