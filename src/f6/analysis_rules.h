// The rules of video analysis: the table "VideoAnalyseRuleV2" of one channel and one type of rule.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/f6_rules.h"

// Used like a CF6Setting. It is none because the type decides the table's name, its key and the layout of the rules.
class CF6JsonRuleCfg : public CF6JsonParser {
  public:
    using Input = ANALYSE_RULE_CFG;
    using Output = ANALYSE_RULE_CFG;

    // A code of kAlarmTypes. Rules of any other can be asked for, but not written.
    explicit CF6JsonRuleCfg(int32_t nRuleType) : m_nRuleType(nRuleType) {}

    bool BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const override;
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;

    // Rules of the device's table in "params" are known again by their names, as far as the structure holds them, and
    // those of one name in their order. They are changed where the input differs from them; the others of the input are
    // new. Rules for which the structure has no room stay.
    bool ChangeTable(CJsonRef params) const;

    const ANALYSE_RULE_CFG* m_pInput = nullptr;

  private:
    int32_t m_nRuleType;
};
