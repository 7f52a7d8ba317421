// The names of a device's channels. Most devices keep them as one text with "&&" between them, older ones in fields of
// 32 bytes. Applications see fields of 32 bytes in either case.
//
//     CChannelNames names(call);
//     if (names.Query() == kSuccess && names.Change(nChannel, "Gate")) names.Setup();
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "config/config_call.h"
#include "qvnet/nvr_channel_names.h"

class CChannelNames {
  public:
    static constexpr size_t kField = 32;
    static constexpr size_t kLeastFields = 16;

    // Without names so far, in the form that the device has been seen to use.
    explicit CChannelNames(const CConfigCall& call);

    uint32_t Query();
    size_t GetCount() const;
    // Fills a field; with an empty text for a channel without a name.
    void Show(size_t nChannel, char* szField) const;

    // How many names a write has room for.
    size_t GetRoom() const;
    // A name that reads as the device's own leaves this as it is. False for one that can't stand among the others.
    bool Change(size_t nChannel, std::string_view strName);
    // False when they have become too long together. A device that has sent more can also take it.
    bool Fits() const;
    // Success means that they were sent: devices don't answer.
    uint32_t Setup() const;

  private:
    std::string_view GetName(size_t nChannel) const;
    std::string Build() const;

    const CConfigCall& m_call;
    bool m_bText;
    bool m_bManyBytes = false;         // the device has sent more than others can take
    std::vector<std::string> m_names;  // of the text
    std::string m_strFields;           // of the other form
};

// The work of the exported functions of these names. Each returns 0 or the reason of its failure.
uint32_t QueryChannelName(int32_t nLoginID, char* pNames, int32_t nSize, int32_t* pnCount, uint32_t nWaitMs);
uint32_t SetupChannelName(int32_t nLoginID, const char* pNames, int32_t nSize);

// The names of the text form at their full length. Writing is QVNET_ERROR_PARAMETER for a name that can't stand in it,
// and QVNET_ERROR_NO_ANSWER when the device has paused.
uint32_t QueryLongChannelNames(int32_t nLoginID, CSDKDeviceInfo& device, NVR_NET_CH_NAME_EX_CFG& names,
                               uint32_t nWaitMs);
uint32_t SetupLongChannelNames(int32_t nLoginID, CSDKDeviceInfo& device, const NVR_NET_CH_NAME_EX_CFG& names);
