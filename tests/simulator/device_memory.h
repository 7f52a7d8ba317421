// What the simulated device knows, and how it answers from that.
//
// Each query has a table of answers under its type byte. Configuration is kept as it was written: blocks under the
// bytes that name them, F5 settings under their name, channel and further parameters, F6 tables under their names.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "simulator/device_frame.h"
#include "simulator/device_settings.h"

class CDeviceMemory {
  public:
    using F5Parameters = std::map<std::string, int64_t>;

    explicit CDeviceMemory(const CDeviceSettings& settings);

    void SetAnswer(uint8_t nCommand, uint8_t nType, CDeviceFrame frame);

    void SetConfig(int nType, uint32_t nParameter, std::string strBlock);
    std::string GetConfig(int nType, uint32_t nParameter) const;

    void SetF5(const std::string& strName, const std::string& strJson, const F5Parameters& parameters);
    CJson GetF5(const std::string& strName, const F5Parameters& parameters) const;

    void SetF6(const std::string& strMethod, const std::string& strParams, std::string strTail);
    void SetF6Config(const std::string& strName, const std::string& strTable);
    CJson GetF6Config(const std::string& strName) const;

    void SetChannelNames(std::vector<std::string> names);
    std::vector<std::string> GetChannelNames() const;

    // Every question but logins and media. No frames for a command that isn't answered.
    CFrames Answer(const CDeviceRequest& request);

    // Turns an answer into a refusal with this code: in the result byte of its command, or as the "result" of an F6
    // reply.
    static void Refuse(CFrames& frames, int nCode);

  private:
    struct CF6Answer {
        CJson params;
        std::string strTail;
    };
    struct CLog {
        std::string strText;
        size_t nSent = 0;
    };
    using ConfigKey = std::array<uint8_t, 5>;  // header bytes 16, 17, 18, 24 and 25

    static ConfigKey MakeConfigKey(int nType, uint32_t nParameter, bool bWrite);
    static ConfigKey ReadConfigKey(const CDeviceRequest& request);

    CFrames AnswerFromTable(const CDeviceRequest& request) const;
    CFrames AnswerConfigRead(const CDeviceRequest& request) const;
    CFrames AnswerConfigWrite(const CDeviceRequest& request);
    CFrames AnswerLog(const CDeviceRequest& request);
    CFrames AnswerTime(const CDeviceRequest& request);
    CFrames AnswerAlarmStates(const CDeviceRequest& request);
    CFrames AnswerChannelNames(const CDeviceRequest& request) const;
    void KeepChannelNames(const std::string& strNames);
    CFrames AnswerF5(const CDeviceRequest& request);
    const CJson* FindF5(const std::string& strName, const F5Parameters& parameters) const;
    CFrames AnswerF6(const CDeviceRequest& call);
    bool AnswerF6Config(const CDeviceRequest& call, CJsonRef reply);
    void SetUp(const CDeviceSettings& settings);
    void SetUpF6(const CDeviceSettings& settings);

    const size_t m_nLogPiece;
    const size_t m_nF6Piece;

    mutable std::mutex m_mutex;
    std::map<std::pair<uint8_t, uint8_t>, CDeviceFrame> m_answers;
    std::map<ConfigKey, std::string> m_blocks;
    std::map<std::pair<std::string, F5Parameters>, CJson> m_f5;
    std::map<std::string, CF6Answer> m_f6;
    std::map<std::string, CJson> m_f6Config;
    std::vector<std::string> m_channelNames;
    std::map<int, CLog> m_logs;  // by link: logs that are being sent piece by piece
    std::map<uint8_t, std::string> m_alarmStates;
    std::string m_strTime;
};
