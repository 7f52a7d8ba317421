// Asks the NAT-traversal service for devices, once or again and again.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "api/api_server.h"
#include "framework/event_driver.h"
#include "qvnet/p2p_service.h"
#include "runtime/callback_pair.h"

class CP2PApiServer : public CApiServer<CP2PApiServer>, private CEventDriver {
  public:
    int32_t GetP2PDevState(const char* szSerial, char* szState, int32_t nSize);
    int32_t GetP2PNetState(int32_t lLoginID, int32_t lPlayHandle, int32_t* pnState, int32_t* pnSecondState);

    void P2PSetStateCallBack(P2PStateCallBack pCallBack, void* pUser, uint32_t nPeriodMs);
    int32_t P2PListen(const char* szSerial);
    int32_t P2PStopListen(const char* szSerial, int32_t bStopAll);

  private:
    int32_t OnEvent(uint32_t nId, EEventKind eKind) override;
    bool IsWatched(const std::string& strSerial);
    void Tell(const std::string& strSerial, int32_t nState);

    std::mutex m_mutex;  // guards all that follows
    CCallbackPair<P2PStateCallBack> m_callback;
    int32_t m_nPeriodMs = 0;
    std::map<std::string, int32_t> m_states;  // by serial, as they were told; -1 before that
    std::optional<std::string> m_telling;     // whose callback is running
    std::condition_variable m_told;
};
