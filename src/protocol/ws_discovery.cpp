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

std::optional<std::string_view> ReadAddress(std::string_view strText) {
    constexpr size_t kLongest = 16;  // with what ends it
    const std::string_view strRest = Behind(strText, "XAddrs>http://").value_or("");
    const size_t nEnd = strRest.find("</");
    if (nEnd == npos) return std::nullopt;
    const std::string_view strHost = strRest.substr(0, std::min(nEnd, kLongest));
    const size_t nCut = strHost.find(strHost.find(':') != npos ? ':' : '/');
    if (nCut == npos) return std::nullopt;
    return strHost.substr(0, nCut);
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
    const std::string_view strEndpoint = Behind(strText, "urn:uuid:").value_or("");
    OnvifSearchRecord record{};
    SafeStrCopy(record.szAddress, *strAddress);
    SafeStrCopy(record.szEndpoint, strEndpoint.substr(0, strEndpoint.find('<')));
    SafeStrCopy(record.szName, ReadName(strText));
    record.byOnvif = 1;
    return record;
}
