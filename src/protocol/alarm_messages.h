// Alarm inputs and outputs, the alarm subscription, and the alarms of a device's video analytics.
#pragma once

#include <array>

#include "protocol/dvrip_pdu.h"

class CDevAlarmoutOnOff final : public CDvripRequest<CDevAlarmoutOnOff, 0x1B, class CDevAlarmoutOnOffAck> {
  public:
    uint8_t m_nType = 0;
    std::array<uint8_t, 20> m_states{};  // one for each output

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nType);
        header.Bytes(12, m_states);
    }
};

class CDevAlarmoutOnOffAck final : public CDvripReply<CDevAlarmoutOnOffAck, 0x1B> {
  public:
    uint8_t m_nResult = 0;  // 0 success

  private:
    void Fields(CHeaderTable& header) override { header.U8(8, m_nResult); }
};

class CDevAlarminOnOff final : public CDvripRequest<CDevAlarminOnOff, 0x1A, class CDevAlarminOnOffAck> {
  public:
    std::array<uint8_t, 20> m_states{};  // one for each input

  private:
    void Fields(CHeaderTable& header) override { header.Bytes(12, m_states); }
};

class CDevAlarminOnOffAck final : public CDvripReply<CDevAlarminOnOffAck, 0x1A> {
  public:
    uint8_t m_nByte8 = 0;

  private:
    void Fields(CHeaderTable& header) override { header.U8(8, m_nByte8); }
};

// Reads or sets the states of alarm inputs and outputs.
class CAlarmDeploy final : public CDvripRequest<CAlarmDeploy, 0x23, class CAlarmDeployAck> {
  public:
    uint8_t m_nOperation = 0;  // 2, 3 and 6 set states; 0, 1 and 5 read them
    std::array<uint8_t, 20> m_states{};

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nOperation);
        header.Bytes(12, m_states);
    }
};

class CAlarmDeployAck final : public CDvripReply<CAlarmDeployAck, 0xE3> {
  public:
    uint8_t m_nOperation = 0;
    uint8_t m_nResult = 0;  // 0 success
    std::array<uint8_t, 20> m_states{};

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nOperation);
        header.U8(9, m_nResult);
        header.Bytes(12, m_states);
    }
};

enum EAlarmOperation : uint8_t { kQueryAlarms = 1, kSubscribeAlarms = 2, kUnsubscribeAlarms = 3 };

// The classes of alarm events that are treated apart.
enum EAlarmClass : uint8_t {
    kAllAlarmsClass = 0,
    kGpsClass = 155,
    kAnalyticsClass = 160,
    kAnalyticsDebugClass = 161,
    kAnalyticsStaffClass = 162,
    kAnalyticsPlateClass = 163,
};

class CDevAlarmEvent final : public CDvripRequest<CDevAlarmEvent, 0x68, class CDevAlarmEventAck> {
  public:
    uint8_t m_nOperation = 0;  // an EAlarmOperation
    uint8_t m_nClass = 0;
    uint8_t m_nClassParam = 0;
    uint8_t m_nByte14 = 0;
    uint8_t m_nByte15 = 0;
    uint8_t m_nByte18 = 0;
    uint32_t m_nWord1 = 0;  // for GPS messages
    uint32_t m_nWord2 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nOperation);
        header.U8(12, m_nClass);
        header.U8(13, m_nClassParam);
        header.U8(14, m_nByte14);
        header.U8(15, m_nByte15);
        header.U8(18, m_nByte18);
        header.U32(24, m_nWord1);
        header.U32(28, m_nWord2);
    }
};

// Answers a subscription, and later carries the events in its extension.
class CDevAlarmEventAck final : public CDvripReply<CDevAlarmEventAck, 0x69> {
  public:
    uint8_t m_nByte8 = 0;
    uint8_t m_nClass = 0;
    uint8_t m_nByte13 = 0;
    uint8_t m_nResult = 0;  // 0 success

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nByte8);
        header.U8(12, m_nClass);
        header.U8(13, m_nByte13);
        header.U8(16, m_nResult);
    }
};

// An analytics alarm: a record, or a picture that may come in fragments.
class CIAlarmInfo final : public CDvripRequest<CIAlarmInfo, 0xEE, class CIAlarmInfoAck> {
  public:
    uint8_t m_nKind = 0;
    uint32_t m_nWord9 = 0;
    uint8_t m_nSecondKey = 0;
    uint8_t m_nSubType = 0;
    uint8_t m_nByte16 = 0;
    uint32_t m_nMessageId = 0;     // the same in all fragments
    uint8_t m_nFragmentCount = 0;  // 0 when the message is whole
    uint8_t m_nFragmentIndex = 0;
    uint8_t m_nPicture = 0;  // not 0 for a picture

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nKind);
        header.U32(9, m_nWord9);
        header.U8(13, m_nSecondKey);
        header.U8(15, m_nSubType);
        header.U8(16, m_nByte16);
        header.U32(17, m_nMessageId);
        header.U8(21, m_nFragmentCount);
        header.U8(22, m_nFragmentIndex);
        header.U8(24, m_nPicture);
        if (!header.IsPacking() && m_nPicture == 0) SetDirect(true);
    }
};

class CIAlarmInfoAck final : public CDvripReply<CIAlarmInfoAck, 0xEE> {};

// One block of a sound file for the device.
class CIAlarmFile final : public CDvripRequest<CIAlarmFile, 0xF2, class CIAlarmFileAck> {
  public:
    uint32_t m_nLength = 0;  // in samples; in the closing frame
    uint8_t m_nFileKind = 0;
    uint8_t m_nIndex = 0;
    uint8_t m_nStep = 0;  // 2 closes the file

  private:
    void Fields(CHeaderTable& header) override {
        header.U32(8, m_nLength);
        header.U8(12, m_nFileKind);
        header.U8(13, m_nIndex);
        header.U8(14, m_nStep);
    }
};

class CIAlarmFileAck final : public CDvripReply<CIAlarmFileAck, 0xF2> {
  public:
    uint8_t m_nByte12 = 0;
    uint8_t m_nByte13 = 0;
    uint8_t m_nByte16 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(12, m_nByte12);
        header.U8(13, m_nByte13);
        header.U8(16, m_nByte16);
    }
};
