// Devices as the local network hears them: by UDP, without a login.
//
//     CLocalNetwork network;       // the library's broadcasts and probes now go here, on loopback
//     network.Add({.strMac = "00:11:22:33:44:55"});
//
// The ports are fixed, so there is one of these on a machine at a time: the next waits.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/file_descriptor.h"
#include "simulator/device_frame.h"

struct CLocalDevice {
    std::string strMac;
    std::string strRest = "";  // of the extra part: the identity in 16 bytes, and further text
    std::string strBlock = std::string(164, '\0');
    uint8_t nType = 0;
    uint8_t nFlags = 0;
    std::string strUser = "admin";
    std::string strPassword = "secret";
    uint8_t nRefusalReason = 0;
    bool bTakesSettings = true;
};

class CLocalNetwork {
  public:
    static constexpr uint16_t kSearchPort = 6060, kOtherSearchPort = 5050, kPnpPort = 6072, kProbePort = 3702;
    using Datagrams = std::vector<std::string>;

    CLocalNetwork();
    ~CLocalNetwork();

    void Add(CLocalDevice device);
    // What is answered at a port before the devices do. Plug-and-play texts come and go unscrambled.
    void On(uint16_t nPort, std::function<Datagrams(const std::string& strRequest)> answer);
    Datagrams GetRequests(uint16_t nPort) const;
    // To the library's port of that number.
    void Push(uint16_t nPort, const std::string& strDatagram) const;

  private:
    void Run();
    Datagrams Answer(uint16_t nPort, const std::string& strRequest);

    CFileDescriptor m_turn;
    std::map<uint16_t, CFileDescriptor> m_sockets;
    CFileDescriptor m_end;

    mutable std::mutex m_mutex;
    std::vector<CLocalDevice> m_devices;
    std::map<uint16_t, std::function<Datagrams(const std::string&)>> m_answers;
    std::map<uint16_t, Datagrams> m_requests;

    std::thread m_thread;
};
