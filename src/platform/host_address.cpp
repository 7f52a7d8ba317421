#include "platform/host_address.h"

#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>

#include <cstring>
#include <memory>

CHostInterface GetFirstHostInterface() {
    ifaddrs* pList = nullptr;
    if (getifaddrs(&pList) != 0) return {};
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> owner(pList, freeifaddrs);

    CHostInterface loopback;
    for (const ifaddrs* p = pList; p; p = p->ifa_next) {
        if (!p->ifa_addr || p->ifa_addr->sa_family != AF_INET || !(p->ifa_flags & IFF_UP)) continue;
        sockaddr_in address;
        std::memcpy(&address, p->ifa_addr, sizeof(address));
        const CHostInterface found{address.sin_addr.s_addr, static_cast<int32_t>(if_nametoindex(p->ifa_name))};
        if (!(p->ifa_flags & IFF_LOOPBACK)) return found;
        if (loopback.nAddress == 0) loopback = found;
    }
    return loopback;
}

std::vector<uint32_t> GetHostAddresses() {
    ifaddrs* pList = nullptr;
    if (getifaddrs(&pList) != 0) return {};
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> owner(pList, freeifaddrs);

    std::vector<uint32_t> addresses;
    for (const ifaddrs* p = pList; p; p = p->ifa_next) {
        if (!p->ifa_addr || p->ifa_addr->sa_family != AF_INET || !(p->ifa_flags & IFF_UP)) continue;
        sockaddr_in address;
        std::memcpy(&address, p->ifa_addr, sizeof(address));
        if (address.sin_addr.s_addr != htonl(INADDR_LOOPBACK)) addresses.push_back(address.sin_addr.s_addr);
    }
    return addresses;
}
