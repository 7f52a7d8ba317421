// The messages that the library makes for itself: events of connections and device sessions, and the F6 calls, answers
// and notifications that travel inside device frames.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "message/protocol_message.h"
#include "runtime/json/json.h"
#include "runtime/memory_pool.h"

enum EInnerId : uint32_t {
    kInterOnConnect = 1,
    kInterOnSendAck = 2,  // never sent, as the next one
    kInterOnClose = 3,
    kInterOnDisconnect = 4,
    kInterOnReconnect = 5,
    kInterDeviceDiscon = 2001,
    kInterDeviceConnect = 2002,
    kInterDeviceReConnect = 2003,
    kInterF6Common = 3000,
    kInterF6Alarm = 3001,
    kInterF6AlarmVideo = 3002,
    kInterF6AlarmPic = 3003,
    kInterF6AlarmSubscribe = 3004,
    kInterF6AlarmVideoDownload = 3005,
    kInterF6AlarmPicDownload = 3006,
    kInterF6SensorNotify = 3007,
    kInterF6RealVideo = 4000,
    kInterF6PlaybackData = 4001,
    kInterF6Playback = 4002,
    kInterF6StopPlayback = 4003,
    kInterF6OpenComm = 4100,
    kInterF6CloseComm = 4101,
    kInterF6CommData = 4102,
};

enum EInnerKind : int32_t { kInterNotify = 0, kInterRequest = 1, kInterResponse = 2 };

class CInterPdu : public CoreFrame::CInnerProtocolStack {
  public:
    std::string GetProtocolType() const override { return "InterPdu"; }
    std::string GetCmdId() const override { return std::to_string(m_nInnerId); }
    std::string GetSubId() const override { return std::to_string(m_nResult); }
    int32_t GetPduKind() const override { return m_eKind; }
    std::string GetContentType() const override { return {}; }

    uint32_t GetInnerId() const { return m_nInnerId; }

    // Makes the message that an F6 text calls for. nTailLength binary bytes follow the text in the same buffer. Empty
    // when the text is no F6 message, or when one that can only be sent comes from a device.
    static AX_OS::CRefPtr<CInterPdu> createF6PDU(std::span<const uint8_t> data, size_t nTextLength, size_t nTailLength,
                                                 bool bFromDevice);

    void SetTailData(std::span<const uint8_t> data);
    std::span<const uint8_t> GetTailData() const;  // empty without a tail

    void SetSession(uint32_t nSessionId) { m_json["session"] = nSessionId; }  // the login's, before a call is sent
    std::string GetJsonText() const { return m_json.ToText(); }
    std::string GetMethod() const { return m_json.View()["method"].Or(""); }

    int32_t m_nResult = 0;  // of an F6 answer: 0, -1, -9999 to -9989 for a known error word, or the device's number
    uint32_t m_nF6Id = 0;   // the id of the JSON-RPC call

  protected:
    CInterPdu(EInnerId nInnerId, EInnerKind eKind) : m_nInnerId(nInnerId), m_eKind(eKind) {}

    CJson m_json;

  private:
    // False when a member has a type that its field can't take.
    virtual bool ReadFields(CJsonView) { return true; }

    const EInnerId m_nInnerId;
    const EInnerKind m_eKind;
    AX_OS::CRefPtr<CMemeryBlock> m_tail;
};

class CInterRequestPdu : public CInterPdu {
  protected:
    explicit CInterRequestPdu(EInnerId nInnerId) : CInterPdu(nInnerId, kInterRequest) {}
};

class CInterResponsePdu : public CInterPdu {
  protected:
    explicit CInterResponsePdu(EInnerId nInnerId) : CInterPdu(nInnerId, kInterResponse) {}
};

class CInterNotifyPdu : public CInterPdu {
  protected:
    explicit CInterNotifyPdu(EInnerId nInnerId) : CInterPdu(nInnerId, kInterNotify) {}
};

// --- Events of a connection

class CInterConnectionEvent : public CInterNotifyPdu {
  public:
    uint32_t m_nEngineId;  // 0 for a connection that the library opened, else the listening server's
    uint32_t m_nClientId;  // what the connection's owner calls it

  protected:
    CInterConnectionEvent(EInnerId nInnerId, uint32_t nEngineId, uint32_t nClientId)
        : CInterNotifyPdu(nInnerId), m_nEngineId(nEngineId), m_nClientId(nClientId) {}
};

class CInterOnConnect : public CInterConnectionEvent {
  public:
    CInterOnConnect(uint32_t nEngineId, uint32_t nClientId, bool bConnected)
        : CInterConnectionEvent(kInterOnConnect, nEngineId, nClientId), m_bConnected(bConnected) {}
    bool m_bConnected;
};

class CInterOnDisconnect : public CInterConnectionEvent {
  public:
    CInterOnDisconnect(uint32_t nEngineId, uint32_t nClientId)
        : CInterConnectionEvent(kInterOnDisconnect, nEngineId, nClientId) {}
};

class CInterOnReconnect : public CInterConnectionEvent {
  public:
    CInterOnReconnect(uint32_t nEngineId, uint32_t nClientId)
        : CInterConnectionEvent(kInterOnReconnect, nEngineId, nClientId) {}
};

// --- Events of a device session

struct CDeviceEvent {
    std::string strSerial;
    std::string strAddress;
    uint32_t nPort = 0;
    int32_t nListenServerId = 0;      // above 0 for a device that registered itself with that server
    uint32_t nRegistrationValue = 0;  // from its registration
    int32_t nLoginId = 0;             // 0 for a device known only to a listening server
    bool bMayReconnect = false;       // false for a session that the device opened
    uint32_t nLosses = 0;             // of the login, up to this event: events may overtake each other
    // Of a login that has been restored: the handles of what the sessions before have left, which ends now.
    std::vector<int32_t> operations{};
    // From the device's answer to it, as its serial.
    uint32_t nDeviceType = 0;
    uint32_t nVersion = 0;
};

class CInterDeviceDiscon : public CInterNotifyPdu {
  public:
    CInterDeviceDiscon() : CInterNotifyPdu(kInterDeviceDiscon) {}
    CDeviceEvent m_event;
};

class CInterDeviceConnect : public CInterNotifyPdu {
  public:
    CInterDeviceConnect() : CInterNotifyPdu(kInterDeviceConnect) {}
    CDeviceEvent m_event;
};

class CInterDeviceReConnect : public CInterNotifyPdu {
  public:
    CInterDeviceReConnect() : CInterNotifyPdu(kInterDeviceReConnect) {}
};

// --- F6 calls and answers

class CInterF6Common : public CInterRequestPdu {
  public:
    CInterF6Common() : CInterRequestPdu(kInterF6Common) {}
};

class CInterF6CommonAck : public CInterResponsePdu {
  public:
    CInterF6CommonAck() : CInterResponsePdu(kInterF6Common) {}
};

class CInterF6AlarmSubscribe : public CInterRequestPdu {
  public:
    CInterF6AlarmSubscribe() : CInterRequestPdu(kInterF6AlarmSubscribe) {}
    bool m_bSubscribe = false;

  private:
    bool ReadFields(CJsonView root) override;
};

class CInterF6AlarmVideoDownload : public CInterRequestPdu {
  public:
    CInterF6AlarmVideoDownload() : CInterRequestPdu(kInterF6AlarmVideoDownload) {}
};

class CInterF6AlarmPicDownload : public CInterRequestPdu {
  public:
    CInterF6AlarmPicDownload() : CInterRequestPdu(kInterF6AlarmPicDownload) {}
};

// --- F6 notifications whose records are public structures
//
// The records are laid out and parsed by folders above this one, which register a function that makes them.

class IInnerRecord {
  public:
    virtual ~IInnerRecord() = default;
};

template <class T>
class CInnerRecord : public IInnerRecord {
  public:
    T value{};
};

// Makes the record of an inner message from the root of its JSON text.
using InnerFiller = std::function<std::unique_ptr<IInnerRecord>(CJsonView root)>;
void SetInnerFiller(EInnerId nInnerId, InnerFiller filler);

class CInterRecordPdu : public CInterNotifyPdu {
  public:
    // The record, or null when there is none of that type.
    template <class T>
    T* GetRecord() const {
        auto* const pRecord = dynamic_cast<CInnerRecord<T>*>(m_pRecord.get());
        return pRecord ? &pRecord->value : nullptr;
    }

  protected:
    explicit CInterRecordPdu(EInnerId nInnerId) : CInterNotifyPdu(nInnerId) { SetDirect(true); }

  private:
    bool ReadFields(CJsonView root) override;
    std::unique_ptr<IInnerRecord> m_pRecord;
};

class CInterF6Alarm : public CInterRecordPdu {
  public:
    CInterF6Alarm() : CInterRecordPdu(kInterF6Alarm) {}
};

class CInterF6AlarmVideo : public CInterRecordPdu {
  public:
    CInterF6AlarmVideo() : CInterRecordPdu(kInterF6AlarmVideo) {}
};

class CInterF6AlarmPic : public CInterRecordPdu {
  public:
    CInterF6AlarmPic() : CInterRecordPdu(kInterF6AlarmPic) {}
};

class CInterF6SensorNotify : public CInterRecordPdu {
  public:
    CInterF6SensorNotify() : CInterRecordPdu(kInterF6SensorNotify) {}
};

// --- F6 media

class CInterF6RealVideo : public CInterNotifyPdu {
  public:
    CInterF6RealVideo() : CInterNotifyPdu(kInterF6RealVideo) { SetDirect(true); }
    int32_t m_nChannel = 0;
    int32_t m_nSession = 0;

  private:
    bool ReadFields(CJsonView root) override;
};

class CInterF6PlaybackData : public CInterNotifyPdu {
  public:
    CInterF6PlaybackData() : CInterNotifyPdu(kInterF6PlaybackData) { SetStream(true); }
    int32_t m_nSession = 0;

  private:
    bool ReadFields(CJsonView root) override;
};

class CInterF6Playback : public CInterRequestPdu {
  public:
    CInterF6Playback() : CInterRequestPdu(kInterF6Playback) {}
    int32_t m_nStreamObject = -1;  // the number of the stream that the device made
};

class CInterF6StopPlayback : public CInterRequestPdu {
  public:
    CInterF6StopPlayback() : CInterRequestPdu(kInterF6StopPlayback) {}
    uint32_t m_nStreamObject = 0;  // what to stop
};

// --- F6 transparent serial channel

class CInterF6OpenComm : public CInterRequestPdu {
  public:
    CInterF6OpenComm() : CInterRequestPdu(kInterF6OpenComm) {}
    int32_t m_nChannel = 0;

  private:
    bool ReadFields(CJsonView root) override;
};

class CInterF6CloseComm : public CInterRequestPdu {
  public:
    CInterF6CloseComm() : CInterRequestPdu(kInterF6CloseComm) {}
    int32_t m_nChannel = 0;

  private:
    bool ReadFields(CJsonView root) override;
};

class CInterF6CommData : public CInterNotifyPdu {
  public:
    CInterF6CommData() : CInterNotifyPdu(kInterF6CommData) { SetDirect(true); }
    int32_t m_nChannel = 0;

  private:
    bool ReadFields(CJsonView root) override;
};
