#include "f6/storage.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "simulator/test_texts.h"

namespace {

std::string RequestOf(const CF6JsonParser& message) {
    std::string strText;
    EXPECT_TRUE(message.BuildJson(strText, "m", 3));
    strText.pop_back();
    return strText;
}

template <class Message, class Input>
std::string RequestWith(const Input* pInput) {
    Message message;
    message.m_pInput = pInput;
    return RequestOf(message);
}

// The output is large; it lives on the heap.
template <class Message>
std::unique_ptr<typename Message::Output> Read(const std::string& strReply) {
    auto output = std::make_unique<typename Message::Output>();
    return Message().ParseJson(strReply, *output) ? std::move(output) : nullptr;
}

TEST(F6Storage, Requests) {
    const int32_t nHandle = -2;
    EXPECT_EQ(RequestOf(CF6JsonStorageList()), R"({"method":"m"})");
    EXPECT_EQ(RequestOf(CF6JsonStorageGetDeviceNames()), R"({"method":"m","params":null})");
    EXPECT_EQ(RequestWith<CF6JsonStorageSmart>("sda"), R"({"devstoragename":"sda","method":"m"})");
    EXPECT_EQ(RequestWith<CF6JsonGetDevice>("sda"), R"({"method":"m","params":{"name":"sda"}})");
    EXPECT_EQ(RequestWith<CF6JsonGetDirectory>("/mnt"), R"({"method":"m","params":{"path":"/mnt"}})");
    for (const std::string& strRequest :
         {RequestWith<CF6JsonStorageDeviceInfo>(&nHandle), RequestWith<CF6JsonDiskTotalSpace>(&nHandle),
          RequestWith<CF6JsonDiskFreeSpace>(&nHandle)})
        EXPECT_EQ(strRequest, R"({"method":"m","params":{"pointer":-2}})");
}

TEST(F6Storage, DisksAndTheirValues) {
    const auto list = Read<CF6JsonStorageList>(R"({"params":{"list":)" + ListOf(300, "\"sda\"") + "}}");
    ASSERT_TRUE(list);
    EXPECT_EQ(list->dwCount, 256u);
    EXPECT_STREQ(list->stDisk[255].szName, "sda");
    EXPECT_EQ(Read<CF6JsonStorageList>(R"({"params":null})"), nullptr);

    const std::string strValue = R"({"ID":1,"Name":"Heat","Current":2,"Worst":3,"Threshold":4,"Raw":5,"Predict":6})";
    std::vector<STORAGE_SMART_VALUE> values(256);
    size_t nLength = 0;
    EXPECT_TRUE(CF6JsonStorageSmart().ParseJson(R"({"params":{"values":)" + ListOf(2, strValue) + "}}",
                                                {reinterpret_cast<uint8_t*>(values.data()), 71680}, nLength));
    EXPECT_EQ(nLength, 2 * sizeof(STORAGE_SMART_VALUE));
    EXPECT_STREQ(values[1].szName, "Heat");
    EXPECT_EQ(values[1].nPredict, 6);
    EXPECT_EQ(values[2].nID, 0);
}

TEST(F6Storage, DevicesAndPartitions) {
    const auto names = Read<CF6JsonStorageGetDeviceNames>(R"({"params":)" + ListOf(30, "\"sda\"") + "}");
    ASSERT_TRUE(names);
    EXPECT_EQ(names->nCount, 24);
    EXPECT_STREQ(names->szName[23], "sda");
    EXPECT_STREQ(names->szName[24], "");
    EXPECT_EQ(Read<CF6JsonStorageGetDeviceNames>(R"({"params":{}})")->nCount, 0);

    const auto info = Read<CF6JsonStorageDeviceInfo>(
        R"({"params":{"device":{"BUS":"SATA","Name":"sda","Capacity":5000000000,"Partitions":[)"
        R"({"Name":"1","MountOn":"/mnt/1","Total":6000000000},{"Status":"LvNotAvailable"},{"Status":"Odd"}]}}})");
    ASSERT_TRUE(info);
    EXPECT_STREQ(info->szBus, "SATA");
    EXPECT_EQ(info->qwCapacity, 5000000000u);
    EXPECT_EQ(info->nPartitions, 3);
    EXPECT_STREQ(info->partition[0].szMountOn, "/mnt/1");
    EXPECT_EQ(info->partition[0].qwTotal, 6000000000u);
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(info->partition[i].nStatus, i == 0 ? 1 : i == 1 ? 2 : 0);

    EXPECT_EQ(*Read<CF6JsonGetDevice>(R"({"result":77,"params":{}})"), 77);
    EXPECT_EQ(*Read<CF6JsonGetDirectory>(R"({"params":{}})"), 0);
    EXPECT_EQ(*Read<CF6JsonDiskTotalSpace>(R"({"params":{"totalSpace":5000000000}})"), 5000000000u);
    EXPECT_EQ(*Read<CF6JsonDiskFreeSpace>(R"({"params":{"freeSpace":7}})"), 7u);
}

}  // namespace
