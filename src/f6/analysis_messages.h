// The methods with which the video analysis of an F6 device is tested and tuned.
#pragma once

#include <cstdint>

#include "f6/f6_message.h"
#include "qvnet/f6_analysis.h"

// "devVideoAnalyse.getAlgorithmVersion". The output is an array.
class CF6GetAlgoVer : public CF6Message<CF6None, ALGO_VERSION_INFO> {
  public:
    CF6GetAlgoVer();
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;
};

// "devVideoAnalyse.forceEvent"
class CF6SimulateAlarm : public CF6Message<ALARM_SIMULATE_INFO, CF6None> {
  public:
    CF6SimulateAlarm();
};

// The options for debugging. Only tuning has an input; it and resetting take a channel of -1, too.
class CF6JsonIvaOpt : public CF6Message<IVA_DEBUG_OPTION, IVA_DEBUG_OPTION> {
  public:
    static constexpr std::string_view kGet = "devVideoAnalyse.getInternalOptions";
    static constexpr std::string_view kTune = "devVideoAnalyse.tuneInternalOptions";
    static constexpr std::string_view kReset = "devVideoAnalyse.resetInternalOptions";

    CF6JsonIvaOpt();
    bool BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const override;
};
