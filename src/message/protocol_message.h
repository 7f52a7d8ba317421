// The base of every message that travels through the library: device frames, search frames and the library's own.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "runtime/ref_ptr.h"
#include "runtime/threads.h"

namespace CoreFrame {

class CInnerProtocolStack;
using CPduRef = AX_OS::CRefPtr<CInnerProtocolStack>;

// What became of a reply that was held against its request.
enum EReplyResult : int32_t {
    kReplyTaken = 0,      // its sender waited and has been woken
    kReplyAbandoned = 1,  // its sender has stopped waiting: drop it
    kReplyUnawaited = 2,  // nobody waits for it: post it like any other message
};

// The serial number of the next message. Tests set it, for it takes a week and more to become large.
std::atomic<uint32_t>& NextSerial();

class CInnerProtocolStack : public AX_OS::IReferable {
  public:
    static constexpr int32_t kNoPipe = -1;
    static constexpr int32_t kMaxPipe = 6;

    CInnerProtocolStack();

    // What the routing table knows a message by.
    virtual std::string GetProtocolType() const = 0;  // "kodvrip", "kosearch", "InterPdu" or "CorePduSet"
    virtual std::string GetCmdId() const = 0;         // a number as decimal text
    virtual std::string GetSubId() const = 0;
    virtual int32_t GetPduKind() const = 0;  // 1 for a request; see the message families for the others
    virtual std::string GetContentType() const = 0;

    // Unique among all messages until the counter wraps.
    const std::string& GetSerial() const { return m_strSerial; }
    int64_t GetBirthTime() const;  // in seconds since 1970

    // --- Routing. The posting modules and the destinations go by their runtime names.
    std::string GetSrcCommMdl() const;
    void SetSrcCommMdl(std::string strName);
    std::string GetSrcSvrFuncMdl() const;
    void SetSrcSvrFuncMdl(std::string strName);

    void AddDstCommMdl(std::string strName);
    size_t GetDstCommMdlCount() const;
    std::vector<std::string> GetDstCommMdls() const;

    int32_t GetPipe() const { return m_nPipe; }
    void SetPipe(int32_t nPipe);  // 0 to 6; other values change nothing

    // Set by messages that go straight to their destination modules.
    bool IsDirect() const { return m_bDirect; }
    void SetDirect(bool bDirect) { m_bDirect = bDirect; }
    // Set by playback data, which goes into the destination's stream queue.
    bool IsStream() const { return m_bStream; }
    void SetStream(bool bStream) { m_bStream = bStream; }
    // Delivered through DealMarkedPdu instead of DealPdu.
    bool IsMarked() const { return m_bMarked; }
    void SetMarked(bool bMarked) { m_bMarked = bMarked; }

    // --- A request and its reply.
    //
    // A sender that waits attaches a waiter to its request, posts it, and waits. Whoever receives the reply links it
    // with SetRequestPdu. Then the sender ends the exchange with DetachSynchronize, which gives it the reply.

    int32_t GetTimeout() const { return m_nTimeoutMs; }
    void SetTimeout(int32_t nMilliseconds) { m_nTimeoutMs = nMilliseconds; }

    // Whether it has been on its way to the device. Until then the silence of a device means nothing.
    bool IsSent() const { return m_bSent; }
    void SetSent(bool bSent) { m_bSent = bSent; }
    // Whether the reply may be that of an earlier request of the kind.
    bool IsInDoubt() const { return m_bInDoubt; }
    void SetInDoubt() { m_bInDoubt = true; }

    virtual void SetSynchronize(std::shared_ptr<AX_OS::CSynchronize> pWaiter);
    bool HasSynchronize() const;
    // The waiter's result: 0 when it was signalled. 0 at once without a waiter.
    int32_t Wait() const;

    // Called on a reply: links it to its request and wakes the request's sender, in one step.
    EReplyResult SetRequestPdu(const CPduRef& request);
    // On a reply that nobody waited for, the request it answers; on a request whose sender still waits, its reply.
    CPduRef GetRequestPdu() const;

    // Ends the sender's wait and hands it the reply. True when there is none: one that comes later is abandoned.
    virtual bool DetachSynchronize(CPduRef& reply);

  private:
    friend class CPduSet;

    const std::string m_strSerial;
    const std::chrono::steady_clock::time_point m_created;
    std::atomic<int32_t> m_nTimeoutMs{0};
    std::atomic<int32_t> m_nPipe{kNoPipe};
    std::atomic<bool> m_bDirect{false};
    std::atomic<bool> m_bStream{false};
    std::atomic<bool> m_bMarked{false};
    std::atomic<bool> m_bSent{false};
    std::atomic<bool> m_bInDoubt{false};

    mutable std::mutex m_mutex;  // guards all that follows
    std::string m_strSrcCommMdl;
    std::string m_strSrcSvrFuncMdl;
    std::vector<std::string> m_dstCommMdls;
    // A request is linked to its reply only when a waiter was attached, a reply to its request only when none was: the
    // two never hold each other.
    CPduRef m_linked;
    std::shared_ptr<AX_OS::CSynchronize> m_pWaiter;
    bool m_bSynchronous = false;  // a waiter is or was attached
};

// Several requests that are sent and awaited together.
class CPduSet : public CInnerProtocolStack {
  public:
    std::string GetProtocolType() const override { return "CorePduSet"; }
    std::string GetCmdId() const override { return {}; }
    std::string GetSubId() const override { return {}; }
    int32_t GetPduKind() const override { return 1; }
    std::string GetContentType() const override { return "set/pdu"; }

    // Returns the member's serial text. Adding a message twice changes nothing.
    std::string AddPdu(const CPduRef& pdu);
    size_t GetCount() const;
    // The members in the order they were added, one for each call, and round again. Empty without members.
    CPduRef GetNextPdu();
    // The replies, in the same way; empty for a member that has none.
    CPduRef GetNextReply();
    CPduRef FindPdu(const std::string& strSerial) const;
    CPduRef FindReply(const std::string& strSerial) const;

    // All members share the waiter, which counts their replies.
    void SetSynchronize(std::shared_ptr<AX_OS::CSynchronize> pWaiter) override;
    // The members keep their replies for the caller. Gives no reply of its own and is never true.
    bool DetachSynchronize(CPduRef& reply) override;

  private:
    std::vector<CPduRef> GetMembers() const;

    mutable std::mutex m_setMutex;
    std::map<std::string, CPduRef> m_members;
    std::deque<std::string> m_order;
};

}  // namespace CoreFrame
