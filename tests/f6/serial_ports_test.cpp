#include "f6/serial_ports.h"

#include <gtest/gtest.h>

#include <string>

#include "simulator/test_texts.h"

namespace {

TEST(F6SerialPorts, ListsEndWithTheirArrays) {
    COMM_ATTR_CFG config;
    ASSERT_TRUE(CF6JsonCommAttr().ParseJson(R"({"params":{"table":)" + ListOf(40, R"({"Address":7})") + "}}", config));
    EXPECT_EQ(config.nPortNum, 32);
    EXPECT_EQ(config.stPort[31].nPort, 31);
    EXPECT_EQ(config.stPort[31].nAddress, 7);
    ASSERT_TRUE(CF6JsonCommProtocolList().ParseJson(R"({"params":{"list":)" + ListOf(150, R"("a")") + "}}",
                                                    config.stProtocols));
    EXPECT_STREQ(config.stProtocols.szName[99], "a");
    EXPECT_EQ(config.byReserved[0], 0);
    EXPECT_FALSE(CF6JsonCommAttr().ParseJson(R"({"params":{"table":{}}})", config));
}

TEST(F6SerialPorts, ThePortIsTheChannel) {
    std::string strText;
    ASSERT_TRUE(CF6JsonCommWrite(1024).BuildJson(strText, "devComm.write", 1));
    EXPECT_EQ(strText, "{\"channel\":1,\"method\":\"devComm.write\",\"params\":{\"length\":1024}}\n");
    ASSERT_TRUE(CF6JsonCommCaps().BuildJson(strText, "devComm.getCaps", 0));
    EXPECT_EQ(strText, "{\"channel\":0,\"method\":\"devComm.getCaps\"}\n");
    COMM_PORT_CAPS caps;
    ASSERT_TRUE(CF6JsonCommCaps().ParseJson(R"({"params":{"caps":{"Bus":"other","IsInternal":true}}})", caps));
    EXPECT_EQ(caps.nBus, 0);
    EXPECT_EQ(caps.bIsInternal, 1);
}

}  // namespace
