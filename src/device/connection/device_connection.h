// What the connection to a device offers to its features (device/features/). Any thread may call any of it.
#pragma once

#include <cstdint>
#include <vector>

#include "device/connection/device_comm_info.h"
#include "device/connection/device_work.h"
#include "device/connection/fragment_joiner.h"
#include "device/connection/pending_requests.h"
#include "device/connection/video_channel.h"
#include "message/inner_messages.h"
#include "protocol/dvrip_pdu.h"

// The words that a connection and its features share.
struct CConnectionTypes {
    using Link = AX_OS::CRefPtr<ISDKConnection>;
    using Channel = AX_OS::CRefPtr<CVideoChannel>;
    using Request = AX_OS::CRefPtr<IDvripRequst>;
    using Answer = AX_OS::CRefPtr<CDvripPDU>;  // any frame from the device
    using InnerMessage = AX_OS::CRefPtr<CInterPdu>;

    // The places of the links, which are also their client ids.
    enum ESlot : uint32_t { kMainLink = 0, kFirstSubLink = 1, kSecondSubLink = 2, kSlots = 3 };
    enum ESendMode : uint8_t {
        kAskDevice,  // the device answers
        kPlain,      // nobody answers
        kConfirm,    // the library itself answers: 0 when the request has been sent, else -2
    };
};

class IDeviceConnection : public CConnectionTypes {
  public:
    // --- To the device

    // Over the main link; above 0 when the request is written or in line. One that the device answers is known by its
    // command and, when there is one, by a type in its header.
    virtual int32_t SendToConnection(const Request& request, ESendMode eMode, uint8_t nTypeByte = 0) = 0;
    // An F6 call. Its answer is offered to the features, and then goes to the call's sender.
    virtual void SendF6Request(const InnerMessage& message) = 0;

    // Opens the second sub-link unless it is there, or the login is of a kind that has none. Waits for the device, so
    // it is for work. False when it can't be opened.
    virtual bool OpenSecondSubLink() = 0;

    // --- To the rest of the library

    // Hands an answer to the request that waits for it. False when there is none.
    virtual bool NormalAck(const Answer& answer, uint32_t nRequest, uint8_t nTypeByte) = 0;
    // Answers in place of the device.
    virtual void AnswerItself(const Request& request, int32_t nSubId) = 0;
    virtual void RefuseF6Request(const InnerMessage& message) = 0;
    // Posts a message that names its destination, or a reply together with its request.
    virtual int32_t Post(const CoreFrame::CPduRef& message, const CoreFrame::CPduRef& request = nullptr) = 0;
    // What nobody has asked for goes to the login's API endpoint.
    virtual void PostToApi(const CoreFrame::CPduRef& message) = 0;
    // Counts bytes that were received as media.
    virtual void AddFlux(uint32_t nBytes) = 0;

    // --- What the connection has

    virtual CDeviceCommInfo GetDeviceInfo() const = 0;
    virtual bool IsLoggedIn() const = 0;
    virtual bool IsP2P() const = 0;  // then there is nothing to send over
    virtual CPendingRequests& GetPending() = 0;
    virtual CFragmentJoiner& GetFragments() = 0;
    virtual Link GetLink(ESlot eSlot) const = 0;
    // Makes it when there is none. Empty when the connection has been stopped.
    virtual Channel GetChannel(uint32_t nChannel) = 0;
    virtual std::vector<Channel> GetChannels() const = 0;
    // Timed work, during which the connection and its features stay. The feature begins and ends it.
    virtual AX_OS::CRefPtr<CDeviceWork> MakeWork(CDeviceWork::Handler handler) = 0;

  protected:
    ~IDeviceConnection() = default;
};
