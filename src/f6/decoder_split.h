// The methods of "split": how the outputs of a decoder are split, and what their windows show. The channel of a call is
// the output.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/decoder_split.h"

// "split.getCaps"
class CF6DecCaps : public CF6Message<CF6None, DEC_SPLIT_CAPS> {
  public:
    CF6DecCaps();
};

// "split.getResolution"
class CF6DecResolution : public CF6Message<CF6None, DEC_SPLIT_RESOLUTION> {
  public:
    CF6DecResolution();
};

// "split.getMode", "split.setMode"
class CF6DecSplitMode : public CF6Message<DEC_SPLIT_MODE, DEC_SPLIT_MODE> {
  public:
    CF6DecSplitMode();
    bool BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const override;
};

// "split.getSource" of the given window, "split.setSource" of the one that the input names
class CF6DecSource : public CF6Message<DEC_SPLIT_SOURCE, DEC_SPLIT_SOURCE> {
  public:
    explicit CF6DecSource(int32_t nWindow = -1);
    bool BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const override;

  private:
    int32_t m_nWindow;
};

// "split.setMultiWindowSource"
class CF6DecMultiSource : public CF6Message<DEC_MULTI_SPLIT_SOURCE, CF6None> {
  public:
    CF6DecMultiSource();
    bool BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const override;
};
