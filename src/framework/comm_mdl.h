// The base of all communication modules: device connections, API endpoints, live views, playbacks, file transfers.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "framework/module.h"
#include "framework/stream_queue.h"

namespace CoreFrame {

class CCmdDealMdl;
class CCommMdl;
using CCommMdlRef = AX_OS::CRefPtr<CCommMdl>;

class CCommMdl : public IModule {
  public:
    // The stream queues have the keys 0 to nStreamQueues - 1.
    explicit CCommMdl(bool bPolled = false, int32_t nStreamQueues = 0);
    ~CCommMdl() override;

    void DealPdu(const CPduRef& /*pdu*/) override {}
    virtual void DealMarkedPdu(const CPduRef& /*pdu*/) {}

    // For modules that are polled: called every 500 ms or so, and more often while one of them says that it is busy.
    virtual bool Poll() { return false; }
    bool IsPolled() const { return m_bPolled; }

    // --- Posting

    // Hands a message to the framework. A reply comes with its request: if somebody waits for it, or has given up
    // waiting, the message ends here and the result is an EReplyResult; else an EPostResult.
    int32_t PostPdu(const CPduRef& pdu, const CPduRef& request = nullptr);

    // Posts a request and waits for its reply, for the request's time-out at most. Empty without a reply. Returns at
    // once when the request can't be posted or the module is taken out.
    CPduRef SendPduSync(const CPduRef& request);
    // The same for all members of a set, which then has the replies.
    void SendPduSetSync(const AX_OS::CRefPtr<CPduSet>& set);

    // --- Streams: messages that reach DealPdu in order, past the pipes, on a thread that drains their queue

    // Called with every stream message for the module, on the thread that has received it. -1 when the module has no
    // queue for it.
    virtual int32_t PushStreamPdu(const CPduRef& pdu);

    // --- For the framework

    // Where the module posts from now on; null: nowhere.
    void SetPostCallback(AX_OS::CRefPtr<CCmdDealMdl> cmdDealMdl);
    AX_OS::CRefPtr<CCmdDealMdl> GetCmdDealMdl() const;
    // The module has been taken out: whoever waits for a reply in its name returns, and its streams end.
    void Retire();

  protected:
    // The messages with this command id take the queue of that key.
    void SetStreamKey(std::string strCmdId, int32_t nKey);

    void HoldStream(int32_t nKey);  // leaves the messages in their queue
    void ReleaseStream(int32_t nKey);
    void PauseStream(int32_t nKey);  // drops new messages
    void ResumeStream(int32_t nKey);
    void ClearStreamQueue(int32_t nKey);
    bool IsStreamHeld(int32_t nKey) const;
    int32_t GetStreamQueueCount() const { return static_cast<int32_t>(m_streams.size()); }

    // How many messages wait: after one has been queued, and before one is taken, 0 when there is none left. Each call
    // of the first is followed by one of the second, unless the stream is held. The first runs on the thread that
    // receives from the device, so it must not wait for the device.
    virtual void OnStreamPushed(int32_t /*nKey*/, int32_t /*nLevel*/) {}
    virtual void OnStreamPopped(int32_t /*nKey*/, int32_t /*nLevel*/) {}
    // The queue has reached its limit in bytes, and the stream has a gap: everything is dropped until the queue is
    // cleared. The module ends its session and reports the failure. On the receiving thread, too.
    virtual void OnStreamOverflow(int32_t /*nKey*/) {}

  private:
    void PostAndWait(const CPduRef& request, const std::shared_ptr<AX_OS::CSynchronize>& pWaiter);
    CStreamQueue* FindStream(int32_t nKey) const;  // null for an unknown key
    void Drain(int32_t nKey);                      // on another thread
    bool DrainStream(int32_t nKey);                // delivers what waits in a queue; true when there may be more

    const bool m_bPolled;
    std::vector<std::unique_ptr<CStreamQueue>> m_streams;  // never changes

    mutable std::mutex m_mutex;  // guards all that follows
    AX_OS::CRefPtr<CCmdDealMdl> m_cmdDealMdl;
    std::map<std::string, int32_t> m_streamKeys;
    std::set<std::shared_ptr<AX_OS::CSynchronize>> m_waiters;  // of the synchronous senders
    bool m_bRetired = false;
};

}  // namespace CoreFrame
