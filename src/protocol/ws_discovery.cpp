#include "protocol/ws_discovery.h"

#include <algorithm>

#include "runtime/text.h"

namespace {

constexpr size_t npos = std::string_view::npos;

std::string MakeProbe(const std::string& strPrefix, const std::string& strService, const std::string& strType) {
    const auto addressing = [](const std::string& strName, const std::string& strValue) {
        return "<wsa:" + strName + R"( xmlns:wsa="http://schemas.xmlsoap.org/ws/2004/08/addressing">)" + strValue +
               "</wsa:" + strName + ">";
    };
    const std::string strDiscovery = "http://schemas.xmlsoap.org/ws/2005/04/discovery";
    std::string strText = R"(<?xml version="1.0" encoding="utf-8"?>)";
    strText += "<Envelope xmlns:" + strPrefix + R"(="http://www.onvif.org/ver10/)" + strService + R"(/wsdl")";
    strText += R"( xmlns="http://www.w3.org/2003/05/soap-envelope"><Header>)";
    strText += addressing("MessageID", "uuid:" + MakeGuidText());
    strText += addressing("To", "urn:schemas-xmlsoap-org:ws:2005:04:discovery");
    strText += addressing("Action", strDiscovery + "/Probe");
    strText += R"(</Header><Body><Probe xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance")";
    strText += R"( xmlns:xsd="http://www.w3.org/2001/XMLSchema" xmlns=")" + strDiscovery + R"(">)";
    return strText + "<Types>" + strPrefix + ":" + strType + "</Types><Scopes /></Probe></Body></Envelope>";
}

std::optional<std::string_view> Behind(std::string_view strText, std::string_view strMark) {
    const size_t nMark = strText.find(strMark);
    if (nMark == npos) return std::nullopt;
    return strText.substr(nMark + strMark.size());
}

// Of an address without its "http://".
std::optional<std::string_view> ReadHost(std::string_view strAddress) {
    constexpr size_t kLongest = 16;  // with what ends it
    const std::string_view strHost = strAddress.substr(0, kLongest);
    const size_t nCut = strHost.find(strHost.find(':') != npos ? ':' : '/');
    if (nCut == npos) return std::nullopt;
    return strHost.substr(0, nCut);
}

// The first of the device's addresses. Behind an IPv6 one, that is the first of IPv4.
std::optional<std::string_view> ReadAddress(std::string_view strText) {
    const std::string_view strRest = Behind(strText, "XAddrs>http://").value_or("");
    const size_t nEnd = strRest.find("</");
    if (nEnd == npos) return std::nullopt;
    std::optional<std::string_view> strAddresses = strRest.substr(0, nEnd);
    if (!strAddresses->starts_with('[')) return ReadHost(*strAddresses);
    while ((strAddresses = Behind(*strAddresses, "http://"))) {
        const auto strHost = ReadHost(*strAddresses);
        if (strHost && strHost->find_first_not_of("0123456789.") == npos) return strHost;
    }
    return std::nullopt;
}

// The device's own id. That of the message has the same form.
std::string_view ReadEndpoint(std::string_view strText) {
    constexpr std::string_view kElement = "EndpointReference";
    const std::string_view strRest = Behind(strText, kElement).value_or("");
    const std::string_view strId = Behind(strRest.substr(0, strRest.find(kElement)), "urn:uuid:").value_or("");
    return strId.substr(0, strId.find('<'));
}

std::string_view ReadName(std::string_view strText) {
    constexpr std::string_view kScope = "onvif://www.onvif.org/name/";
    const auto strRest = Behind(strText, kScope);
    if (!strRest || strText.starts_with(kScope)) return "Onvif Dev";
    const std::string_view strScopes = strRest->substr(0, strRest->find('<'));
    const size_t nNext = strScopes.find(" onvif");
    return nNext == 0 ? strScopes : strScopes.substr(0, nNext);
}

}  // namespace

std::array<std::string, 2> MakeOnvifProbes() {
    return {MakeProbe("tds", "device", "Device"), MakeProbe("dn", "network", "NetworkVideoTransmitter")};
}

std::optional<OnvifSearchRecord> ReadProbeMatch(std::string_view strText) {
    const auto strAddress = ReadAddress(strText);
    if (!strAddress) return std::nullopt;
    OnvifSearchRecord record{};
    SafeStrCopy(record.szAddress, *strAddress);
    SafeStrCopy(record.szEndpoint, ReadEndpoint(strText));
    SafeStrCopy(record.szName, ReadName(strText));
    record.byOnvif = 1;
    return record;
}
