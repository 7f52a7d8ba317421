#include "device/endpoint/sdk_device_info.h"

#include <gtest/gtest.h>

TEST(CSDKDeviceInfo, StartsWithWhatIsNotKnown) {
    const CSDKDeviceInfo info({0, "10.0.0.1", 80, "admin"});
    EXPECT_EQ(info.GetInfo(kInfoRecordType8), kInfoUnknown);
    EXPECT_EQ(info.GetInfo(kInfoLogFormat), kInfoUnknown);
    EXPECT_EQ(info.GetInfo(kInfoChannelCount), 0U);
    EXPECT_EQ(info.GetRights()[79], 1);
    EXPECT_EQ(info.GetReverseSerial(), "");
    EXPECT_EQ(CSDKDeviceInfo({11, "SERIAL", 80, "admin"}).GetReverseSerial(), "SERIAL");
}

TEST(CSDKDeviceInfo, KeepsEachFieldInItsOwnWay) {
    CSDKDeviceInfo info({});
    info.SetInfo(kInfoAnswerForms, 1);
    info.SetInfo(kInfoAnswerForms, 8);
    EXPECT_EQ(info.GetInfo(kInfoAnswerForms), 9U);

    info.SetInfo(kInfoDeviceType, 7);
    EXPECT_EQ(info.GetInfo(kInfoModel), CSDKDeviceInfo::GetDeviceTypeName(7));
    info.SetInfo(kInfoModel, "");
    info.SetInfo(kInfoTypeName, "F6 type");
    EXPECT_EQ(info.GetInfo(kInfoModel), "F6 type");
    info.SetInfo(kInfoModel, std::string(100, 'm'));
    EXPECT_EQ(info.GetInfo(kInfoModel), std::string(31, 'm'));

    EXPECT_TRUE(info.SetDeviceMode(3 << 16 | 0x1234));
    EXPECT_EQ(info.GetDeviceMode(3), 0x1234);
    EXPECT_EQ(info.GetDeviceMode(2), 0);
    EXPECT_FALSE(info.SetDeviceMode(64 << 16));
}

TEST(CSDKDeviceInfo, GivesPlaybacksTheirPlaces) {
    CSDKDeviceInfo info({});
    info.AddCommModule(1, 100);
    EXPECT_EQ(info.AllocPlaybackSlot(100, 5), 0);
    EXPECT_EQ(info.AllocPlaybackSlot(101, 5), -1);
    EXPECT_EQ(info.AllocPlaybackSlot(101, 6), 0);
    info.SetInfo(kInfoManyPlaybacks, 1);
    EXPECT_EQ(info.AllocPlaybackSlot(102, 5), 1);
    info.RemoveCommModule(1, 100);
    EXPECT_TRUE(info.GetCommModules(1).empty());
    EXPECT_EQ(info.AllocPlaybackSlot(103, 5), 0);
    info.AddCommModule(7, 1);
    EXPECT_TRUE(info.GetCommModules(7).empty());
}
