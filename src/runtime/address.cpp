#include "runtime/address.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <cstring>
#include <memory>

#include "runtime/text.h"

std::string Ipv4ToText(uint32_t nAddress) {
    std::string strText;
    for (int nShift = 0; nShift < 32; nShift += 8) {
        if (nShift > 0) strText += '.';
        strText += std::to_string(nAddress >> nShift & 0xFF);
    }
    return strText;
}

uint32_t TextToIpv4(const char* szText) {
    if (!szText) return 0;
    std::string_view strRest = FieldText(szText, INET_ADDRSTRLEN);
    std::string_view strNumber;
    uint32_t nAddress = 0;
    for (int nShift = 0; nShift < 32 && SplitAtSeparator(strRest, ".", strNumber, strRest); nShift += 8) {
        nAddress |= (static_cast<uint32_t>(TextToInt(strNumber)) & 0xFF) << nShift;
    }
    return nAddress;
}

bool ResolveHostName(const char* szHost, std::string& strAddress) {
    if (!szHost || !*szHost) return false;
    addrinfo hints{};
    hints.ai_family = AF_INET;
    hints.ai_socktype = SOCK_STREAM;  // one answer for each address, not one for each kind of socket
    addrinfo* pFound = nullptr;
    if (getaddrinfo(szHost, nullptr, &hints, &pFound) != 0 || !pFound) return false;
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> owner(pFound, freeaddrinfo);

    sockaddr_in address;
    std::memcpy(&address, pFound->ai_addr, sizeof(address));
    char szText[INET_ADDRSTRLEN];
    if (!inet_ntop(AF_INET, &address.sin_addr, szText, sizeof(szText))) return false;
    strAddress = szText;
    return true;
}
