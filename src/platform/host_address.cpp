#include "platform/host_address.h"

#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>
#include <sys/ioctl.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <memory>
#include <string>

#include "platform/file_descriptor.h"

namespace {

struct CAddress {
    uint32_t nAddress;
    std::string strInterface;
    bool bLoopback;
};

// The IPv4 addresses of the interfaces that are up.
std::vector<CAddress> ListAddresses() {
    ifaddrs* pList = nullptr;
    if (getifaddrs(&pList) != 0) return {};
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> owner(pList, freeifaddrs);

    std::vector<CAddress> addresses;
    for (const ifaddrs* p = pList; p; p = p->ifa_next) {
        if (!p->ifa_addr || p->ifa_addr->sa_family != AF_INET || !(p->ifa_flags & IFF_UP)) continue;
        sockaddr_in address;
        std::memcpy(&address, p->ifa_addr, sizeof(address));
        addresses.push_back({address.sin_addr.s_addr, p->ifa_name, (p->ifa_flags & IFF_LOOPBACK) != 0});
    }
    return addresses;
}

}  // namespace

CHostInterface GetFirstHostInterface() {
    const std::vector<CAddress> addresses = ListAddresses();
    if (addresses.empty()) return {};
    const CAddress& first = *std::ranges::min_element(addresses, {}, &CAddress::bLoopback);
    return {first.nAddress, static_cast<int32_t>(if_nametoindex(first.strInterface.c_str()))};
}

std::string GetHostMacText() {
    ifreq request{};
    const CFileDescriptor socket(::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
    const auto nIndex = static_cast<unsigned>(GetFirstHostInterface().nIndex);
    if (!if_indextoname(nIndex, request.ifr_name) || ioctl(socket.Get(), SIOCGIFHWADDR, &request) != 0) return {};
    uint8_t mac[6];
    std::memcpy(mac, request.ifr_hwaddr.sa_data, sizeof(mac));
    char szText[18];
    std::snprintf(szText, sizeof(szText), "%02X:%02X:%02X:%02X:%02X:%02X", mac[0], mac[1], mac[2], mac[3], mac[4],
                  mac[5]);
    return szText;
}

std::vector<uint32_t> GetHostAddresses() {
    std::vector<uint32_t> addresses;
    for (const CAddress& address : ListAddresses()) {
        if (address.nAddress != htonl(INADDR_LOOPBACK)) addresses.push_back(address.nAddress);
    }
    return addresses;
}
