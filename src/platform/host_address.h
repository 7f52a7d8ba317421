// The addresses of this machine.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct CHostInterface {
    uint32_t nAddress = 0;  // IPv4 as it lies in memory in network byte order; 0 when there is none
    int32_t nIndex = 0;     // the system's number of the network interface
};

// The first interface that is up and has an IPv4 address. The loopback interface serves only when there is no other.
CHostInterface GetFirstHostInterface();

// The hardware address of that interface, as "00:1A:2B:3C:4D:5E"; empty when it has none.
std::string GetHostMacText();

// The IPv4 addresses of all interfaces that are up, without 127.0.0.1.
std::vector<uint32_t> GetHostAddresses();
