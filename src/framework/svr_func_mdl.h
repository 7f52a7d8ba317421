// The base of the service-function modules, which handle the messages of a group of commands.
#pragma once

#include <mutex>
#include <string>
#include <vector>

#include "framework/module.h"

namespace CoreFrame {

class CCmdDealMdl;

// It is bound to every command-deal module, so several threads may be in DealPdu at once.
class CSvrFuncMdl : public IModule {
  public:
    ~CSvrFuncMdl() override;
    void Stop() override {}

    // Passes a message on to the communication modules that it names. A reply comes with its request: if somebody
    // waits for it, or has given up waiting, the message ends here and the result is an EReplyResult. Else it is 0,
    // the code of a command-deal module that refused, or 2 when there is none.
    int32_t PostPdu(const CPduRef& pdu, const CPduRef& request = nullptr);

    void AddPostCallback(AX_OS::CRefPtr<CCmdDealMdl> cmdDealMdl);
    void RemovePostCallback(const CCmdDealMdl* pCmdDealMdl);

  protected:
    explicit CSvrFuncMdl(std::string strName);

  private:
    std::mutex m_mutex;
    std::vector<AX_OS::CRefPtr<CCmdDealMdl>> m_cmdDealMdls;
};

using CSvrFuncMdlRef = AX_OS::CRefPtr<CSvrFuncMdl>;

}  // namespace CoreFrame
