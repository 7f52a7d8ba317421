#include "protocol/ws_discovery.h"

#include <gtest/gtest.h>

namespace {

TEST(WsDiscovery, ProbesHaveTheirLengthsAndOwnIds) {
    const auto probes = MakeOnvifProbes();
    EXPECT_EQ(probes[0].size(), 787U);
    EXPECT_EQ(probes[1].size(), 803U);
    EXPECT_NE(probes[0].find("<Types>tds:Device</Types><Scopes />"), std::string::npos);
    const auto getId = [](const std::string& strProbe) { return strProbe.substr(strProbe.find(">uuid:"), 42); };
    EXPECT_NE(getId(probes[0]), getId(probes[1]));
}

TEST(WsDiscovery, ReadsAnswers) {
    const std::string strName = "<S>onvif://www.onvif.org/name/";
    const std::string strAddress = "<d:XAddrs>http://192.0.2.7/x</d:XAddrs>";
    const std::pair<std::string, std::string> cases[] = {
        {"<a>urn:uuid:new</a><a:EndpointReference><a>urn:uuid:12-34</a>" + strName +
             "Front onvif://x</S><XAddrs>http://192.0.2.7:80/a</",
         "192.0.2.7|12-34|Front"},
        {"<XAddrs>http://192.168.100.200/onvif</XAddrs>", "192.168.100.200||Onvif Dev"},
        {strAddress + strName + "A name that is far too long", "192.0.2.7||A name that is "},
        {strAddress + "<EndpointReference>urn:uuid:" + std::string(200, 'u'),
         "192.0.2.7|" + std::string(111, 'u') + "|Onvif Dev"},
        {strAddress + "<EndpointReference>uuid:1</EndpointReference>urn:uuid:new", "192.0.2.7||Onvif Dev"},
        {"<XAddrs>http://[fe80::1]/x http://[fe80::2]:80/x http://192.0.2.7/x http://192.0.2.8/x</",
         "192.0.2.7||Onvif Dev"},
        {"<XAddrs>http://[fe80::1]/x</XAddrs>http://192.0.2.7/x", "none"},
        {"<XAddrs>http://a.very.long.host.name/</XAddrs>", "none"},
        {"<XAddrs>http://192.0.2.7</XAddrs>", "none"},
        {"<XAddrs>http://192.0.2.7:80", "none"},
        {"<XAddrs>https://192.0.2.7/</XAddrs>", "none"},
        {"", "none"},
    };
    for (const auto& [strText, strRead] : cases) {
        const auto record = ReadProbeMatch(strText);
        EXPECT_EQ(record ? std::string(record->szAddress) + "|" + record->szEndpoint + "|" + record->szName : "none",
                  strRead)
            << strText;
    }
}

}  // namespace
