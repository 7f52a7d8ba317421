// A device without F6 that has every block of the commands 1 to 36.
#pragma once

#include <cstring>
#include <map>
#include <utility>

#include "api/config_test.h"
#include "simulator/config_habits.h"

class ConfigCommandsTest : public DeviceConfigTest {
  protected:
    using Place = std::pair<int, uint32_t>;  // type and parameter
    using Blocks = std::map<Place, std::string>;

    explicit ConfigCommandsTest(uint8_t nChannels = 4)
        : DeviceConfigTest({.nChannels = nChannels, .features = {}}), m_nChannels(nChannels) {
        m_device.SetAnswer(0xA4, 26,
                           "AutoRegister:1:Login&&NetSniffer:1:NetSniffer&&AudioDetect:1:AudioDetect&&"
                           "STORE POSITION:1:FTP,NFS&&NWDevType:1:NWDEV_3G&&NTP:2:AdjustSysTime");
        m_device.SetAnswer(0xA4, 17, std::string("\1\0\0\0", 4));
        m_device.SetAnswer(0xA4, 18, std::string("\1\0\0\0", 4));
        m_device.SetAnswer(0xA4, 27, "1::2::3::1");
        m_device.SetAnswer(0x83, 0, MakePattern(8));
        m_device.SetAnswer(0xCD, 0, Names(3, "ptz"));
        m_device.SetAnswer(0xCD, 1, CDeviceFrame(0, Names(6, "com")).Set32(10, 0x15));
        Fill();
    }

    void Fill() {
        for (const auto& [place, strBlock] : MakeBlocks())
            m_device.SetConfig(place.first, strBlock, place.second);
        m_device.ForgetRequests();
    }
    Blocks GetBlocks() const {
        Blocks blocks = MakeBlocks();
        for (auto& [place, strBlock] : blocks)
            strBlock = m_device.GetConfig(place.first, place.second);
        return blocks;
    }
    size_t CountWrites() const { return m_device.CountRequests(0xC1) + m_device.CountRequests(0xC6); }

    template <class T>
    T Read(uint32_t dwCommand, int32_t lChannel = -1) {
        T config;
        EXPECT_EQ(Get(dwCommand, lChannel, &config, sizeof(config)), 0U) << "command " << dwCommand;
        return config;
    }
    template <class T>
    uint32_t Write(uint32_t dwCommand, const T& config, int32_t lChannel = -1) {
        return Set(dwCommand, lChannel, &config, sizeof(config));
    }

    // Fields of 20 bytes, full to the last: "ptz0----------------".
    static std::string Names(size_t nCount, const char* szStem) {
        std::string strNames;
        for (size_t i = 0; i < nCount; ++i)
            (strNames += szStem + std::to_string(i)).resize(20 * (i + 1), '-');
        return strNames;
    }

    Blocks MakeBlocks() const {
        Blocks blocks{
            {{30, 1}, "0::5::1::7&&1::6::0::8"},
            {{140, 0}, "01&&5&& a&&b&&-4&&c&&d&&e&&f&&9&&more::2&&0&&&&&&&&&&&&&&g"},
            {{36, 0}, "7::8::host::70000::9:: user::pass::seven::eight::" + std::string(60, 'n') + "::more"},
            {{133, 0}, "1::Auto"},
            {{42, 0}, "1"},
            {{29, 0},
             "1::2::3::1::" + std::string(130, 's') + "&&2::04::5::2::data::more&&3::0::0::1::&&4::6::7::1:: a"},
            {{241, 0}, "one::01&& two::2::more&&three||300|tail|more||end"},
            {{11, 0}, "main:70000|backup:2&&1&&2&&3&&4&&5&&6&&7&&8&&9&&10&&FALSE&&yes&&13&&true&&false&&more"},
            {{40, 0}, "primaryip=192.0.2.1::SecondaryIp= 192.0.2.2::more"},
            {{0, 1}, "1&&1,2,5,6,3,4::7,8,11,12,9,10"},
        };
        const std::pair<Place, size_t> sizes[] = {
            {{0, 0}, 22},
            {{1, 0}, 16},
            {{2, 0}, 96},
            {{5, 0}, 3 * 32},
            {{12, 0}, 32},
            {{15, 0}, 4624},
            {{18, 0}, 24},
            {{37, 0}, 34320},
            {{38, 0}, m_nChannels * 128},
            {{41, 0}, m_nChannels * 344},
            {{44, 0}, m_nChannels * 960},
            {{120, 0}, 8},
            {{123, 0}, 32 * 16},
            {{126, 0}, 32 * 40},
            {{127, 0}, 32 * 180},
            {{134, 1}, 3 * 160},
            {{134, 2}, 160},
            {{190, 4}, 500},
            {{190, 10}, 148},
            {{190, 11}, 1788},
            {{254, 0}, 2 * 660},
            {{255, 0}, 2 * 388},
        };
        for (const auto& [place, nSize] : sizes)
            blocks[place] = Letters(nSize);
        for (uint32_t i = 0; i < 2; ++i)
            for (const uint32_t nKind : {4, 13})
                blocks[{125, nKind << 16 | (i + 1)}] = std::string{static_cast<char>(i), 0, 0, 0} + Letters(1176);
        for (uint32_t i = 1; i <= m_nChannels; ++i)
            blocks[{34, i}] = std::string{static_cast<char>(i), 2} + Letters(30 + 2 * 52);
        return blocks;
    }

    // Every byte differs from its neighbours, none is 0, and the run doesn't repeat with the size of any record.
    static std::string Letters(size_t nSize) {
        std::string strBlock(nSize, '\0');
        for (size_t i = 0; i < nSize; ++i)
            strBlock[i] = static_cast<char>('!' + i % 89);
        return strBlock;
    }

    const size_t m_nChannels;
    const CConfigHabits m_habits{m_device};
};
