// What the tests of the exported functions share. They use the library as an application does; only its intervals are
// shortened from inside.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <filesystem>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/file_descriptor.h"
#include "qvnet/qvnet.h"
#include "runtime/intervals.h"
#include "runtime/text.h"
#include "simulator/await.h"
#include "simulator/simulated_device.h"

using namespace std::chrono_literals;

// The threads and the open files of this process.
inline ptrdiff_t CountEntries(const char* szFolder) {
    return std::distance(std::filesystem::directory_iterator(szFolder), std::filesystem::directory_iterator());
}
struct CProcessState {
    // The thread sanitizer adds one of its own to the first that is started.
    static inline const bool kHasStartedThreads = (std::thread([] {}).join(), true);

    ptrdiff_t nThreads = CountEntries("/proc/self/task");
    ptrdiff_t nFiles = CountEntries("/proc/self/fd");
    bool operator==(const CProcessState&) const = default;
};
inline void PrintTo(const CProcessState& state, std::ostream* pOut) {
    *pOut << state.nThreads << " threads, " << state.nFiles << " files";
}

// Whether there are as many again as before.
inline testing::AssertionResult IsAsBefore(const CProcessState& before) {
    if (Await([&] { return CProcessState() == before; })) return testing::AssertionSuccess();
    return testing::AssertionFailure() << testing::PrintToString(CProcessState()) << ", before it was "
                                       << testing::PrintToString(before);
}

// What the callbacks have told, as lines of text.
class CEvents {
  public:
    void Add(std::string strEvent) {
        std::lock_guard lock(m_mutex);
        m_events.push_back(std::move(strEvent));
        m_added.notify_all();
    }
    ptrdiff_t CountOf(const std::string& strEvent) const {
        std::lock_guard lock(m_mutex);
        return Count(strEvent);
    }
    bool Has(const std::string& strEvent) const { return CountOf(strEvent) > 0; }
    testing::AssertionResult AwaitEvent(const std::string& strEvent, ptrdiff_t nTimes = 1) {
        std::unique_lock lock(m_mutex);
        if (m_added.wait_for(lock, kPatience, [&] { return Count(strEvent) >= nTimes; })) {
            return testing::AssertionSuccess();
        }
        return testing::AssertionFailure() << "only " << testing::PrintToString(m_events);
    }

    // Callbacks; the user word is the object.
    static void OnDisconnect(int32_t lLoginID, const char* szDevIP, int32_t, void* pUser) {
        static_cast<CEvents*>(pUser)->Add("lost " + std::to_string(lLoginID) + " " + szDevIP);
    }
    static void OnReconnect(int32_t lLoginID, const char* szDevIP, int32_t, void* pUser) {
        static_cast<CEvents*>(pUser)->Add("back " + std::to_string(lLoginID) + " " + szDevIP);
    }
    static void OnHeartbeat(int32_t lLoginID, const char*, const char* szDevInfo, void* pUser) {
        static_cast<CEvents*>(pUser)->Add("alive " + std::to_string(lLoginID) + " " + szDevInfo);
    }
    static void OnService(int32_t lServerID, const char* szDevIP, uint16_t, int32_t nEvent, const ServiceInfo* pInfo,
                          uint32_t, void* pUser) {
        static_cast<CEvents*>(pUser)->Add("server " + std::to_string(lServerID) + " " + std::to_string(nEvent) + " " +
                                          szDevIP + " " + pInfo->szSerial);
    }

  private:
    ptrdiff_t Count(const std::string& strEvent) const {
        return std::count(m_events.begin(), m_events.end(), strEvent);
    }

    mutable std::mutex m_mutex;
    std::condition_variable m_added;
    std::vector<std::string> m_events;
};

// A login by QVNET_Login_V30 and what came of it.
struct CLoginResult {
    int32_t lLoginID = 0;
    uint32_t nLastError = 0;
    LoginErrorInfo error{};
    DeviceInfoV30 info{};
};

inline LoginRequestV30 MakeLogin(const CSimulatedDevice& device) {
    LoginRequestV30 request{};
    SafeStrCopy(request.szAddress, std::string("127.0.0.1"));
    request.nPort = device.GetPort();
    SafeStrCopy(request.szUserName, device.GetSettings().strUser);
    SafeStrCopy(request.szPassword, device.GetSettings().strPassword);
    return request;
}

inline CLoginResult LogIn(const LoginRequestV30& request, uint32_t nWaitMs = 30000) {
    CLoginResult result;
    result.lLoginID = QVNET_Login_V30(&request, &result.error, &result.info, nWaitMs);
    result.nLastError = QVNET_GetLastError();
    return result;
}
inline int32_t LogIn(const CSimulatedDevice& device) {
    const CLoginResult result = LogIn(MakeLogin(device));
    EXPECT_GT(result.lLoginID, 0) << result.error.szText;
    return result.lLoginID;
}

// For the answers of devices; 5000 by default.
inline void SetWaitTime(uint32_t nWaitMs) {
    NetworkParam param{};
    param.nWaitTime = nWaitMs;
    QVNET_SetNetworkParam(&param);
}

// Asks for an F5 setting of a channel that the device has been given with SetValue; empty without an answer.
inline void SetValue(CSimulatedDevice& device, int nChannel, const std::string& strValue) {
    device.SetF5("VALUE", "{\"value\":\"" + strValue + "\"}", {{"Channel", nChannel}});
}
inline std::string AskValue(int32_t lLoginID, int nChannel, uint32_t nWaitMs = 30000) {
    const std::string strRequest =
        R"({"Request":{"OperateType":"GetConfig","Name":"VALUE","Channel":)" + std::to_string(nChannel) + "}}";
    char szReply[1024];
    int32_t nResult = 0;
    if (!QVNET_GetNewDevConfig(lLoginID, strRequest.c_str(), szReply, sizeof(szReply), &nResult, nWaitMs)) return {};
    CJson reply;
    reply.Parse(szReply);
    return reply.View()["value"].Or("");
}

inline uint16_t FindFreePort() {
    const CFileDescriptor socket(::socket(AF_INET, SOCK_STREAM, 0));
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t nSize = sizeof(address);
    bind(socket.Get(), reinterpret_cast<const sockaddr*>(&address), nSize);
    getsockname(socket.Get(), reinterpret_cast<sockaddr*>(&address), &nSize);
    return ntohs(address.sin_port);
}

// Lost connections are dealt with at once.
class CShortIntervals {
  public:
    CShortIntervals() { Set(20, 10, 50, 20); }
    ~CShortIntervals() { Set(5000, 1000, 10000, 500); }

  private:
    static void Set(uint32_t nOfflineHold, uint32_t nUnfinishedLogin, uint32_t nReconnect, uint32_t nPoll) {
        Intervals().nOfflineHoldMs = nOfflineHold;
        Intervals().nUnfinishedLoginMs = nUnfinishedLogin;
        Intervals().nReconnectMs = nReconnect;
        Intervals().nPollMs = nPoll;
    }
};

// The library runs during the test, and leaves nothing behind. Events go to m_events.
class ApiTest : public testing::Test {
  protected:
    ApiTest() { EXPECT_EQ(QVNET_Init(CEvents::OnDisconnect, &m_events), 1); }
    ~ApiTest() override {
        QVNET_Cleanup();
        EXPECT_TRUE(IsAsBefore(m_before));
    }
    static std::string Event(const char* szWhat, int32_t lLoginID, const char* szAddress = "127.0.0.1") {
        return std::string(szWhat) + " " + std::to_string(lLoginID) + " " + szAddress;
    }

    const CShortIntervals m_intervals;
    const CProcessState m_before;
    CEvents m_events;
};
