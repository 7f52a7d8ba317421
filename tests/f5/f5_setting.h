// A setting's JSON without a device: what is written for a structure, and what is read into one.
#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "f5/f5_message.h"
#include "simulator/test_texts.h"

// The body of a request to write, without the request object.
template <class Setting>
std::string BodyOf(const typename Setting::Structure& structure) {
    Setting message;
    message.SetHeader("NAME", "SetConfig", -1);
    std::string strText;
    EXPECT_TRUE(message.BuildJson(structure, strText));
    CJson json;
    EXPECT_TRUE(json.Parse(strText));
    EXPECT_EQ(json.View()["Request"]["OperateType"].Or(""), "SetConfig");
    json.Root().Remove("Request");
    strText = json.ToText();
    strText.pop_back();
    return strText;
}

template <class Setting>
typename Setting::Structure Read(const std::string& strReply) {
    typename Setting::Structure structure;
    std::memset(&structure, 0x55, sizeof(structure));
    EXPECT_TRUE(Setting().ParseJson(strReply, structure)) << strReply;
    return structure;
}
