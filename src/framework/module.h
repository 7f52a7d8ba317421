// What the modules of the framework have in common, and how they hand messages to each other.
//
// A communication module stands for something outside: a device, a login, a live view. It posts a message to the
// command-deal module that it is bound to. The routing table names the service-function module that handles the
// message, and this one posts it on to the communication modules that the message names.
#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "message/protocol_message.h"
#include "runtime/ref_ptr.h"

namespace CoreFrame {

class IModule : public AX_OS::IReferable {
  public:
    // The name by which messages, the registry and the routing table know the module.
    const std::string& GetName() const { return m_strName; }

    // After the module has been registered.
    virtual bool Start() { return true; }
    // When it is taken out. Messages that are under way may still reach it.
    virtual void Stop() = 0;

    // Called with every message for the module, by several threads at once: those of the pipes, those of the stream
    // queues, and senders that wait for a reply. Who has to wait long for something does it elsewhere.
    virtual void DealPdu(const CPduRef& pdu) = 0;

  protected:
    explicit IModule(std::string strName) : m_strName(std::move(strName)) {}

  private:
    const std::string m_strName;
};

// What becomes of a message that is posted.
enum EPostResult : int32_t {
    kPosted = 0,      // on its way, or delivered already
    kPipeFull = -1,   // refused
    kNotRunning = 1,  // refused: there is nobody to carry it
};

}  // namespace CoreFrame
