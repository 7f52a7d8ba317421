// Restarting the cameras of a recorder, and bringing a device's own settings back to those of the factory.
#pragma once

#include <cstddef>

#include "f6/f6_message.h"

// Reads the id of one camera from the table "RemoteDeviceGroup", which can't be written. The output is a text, empty
// when there is no such camera; its length isn't told.
class CF6JsonRemoteDeviceGroup : public CF6JsonParser {
  public:
    explicit CF6JsonRemoteDeviceGroup(size_t nIndex = 0) : m_nIndex(nIndex) {}

    bool BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const override;
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;

  private:
    const size_t m_nIndex;
};

// "RemoteDeviceManager.restartRemoteDevice": takes that id, which ends with a zero byte.
class CF6JsonRemoteDeviceRestart : public CF6Message<char, CF6None> {
  public:
    CF6JsonRemoteDeviceRestart();
};

// "configManager.restore"
class CF6JsonRemoteDeviceRestore : public CF6Message<CF6None, CF6None> {
  public:
    CF6JsonRemoteDeviceRestore();
};

// "configManager.restoreExcept": keeps what the device is reached by.
class CF6JsonRemoteDeviceRestoreExcept : public CF6Message<CF6None, CF6None> {
  public:
    CF6JsonRemoteDeviceRestoreExcept();
};
