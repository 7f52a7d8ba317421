// Logins by host name, whose address changes, and name servers that keep silent.
#include <dlfcn.h>
#include <netdb.h>

#include <map>
#include <set>

#include "api/api_test.h"

namespace {

// What the name servers tell; an empty address for a name that has none. Other names are asked as usual.
class CNameServers {
  public:
    static CNameServers& GetInstance() {
        static auto* const pInstance = new CNameServers;
        return *pInstance;
    }
    void Set(const std::string& strName, const char* szAddress) {
        std::lock_guard lock(m_mutex);
        m_addresses[strName] = szAddress;
    }
    void SetSilent(const std::string& strName, bool bSilent) {
        std::unique_lock lock(m_mutex);
        if (bSilent) m_silent.insert(strName);
        if (!bSilent) m_silent.erase(strName);
        m_changed.notify_all();
        m_changed.wait(lock, [&] { return bSilent || m_nWaiting == 0; });  // those who had to wait have their answers
    }
    std::string Resolve(const std::string& strName) {
        std::unique_lock lock(m_mutex);
        ++m_nWaiting;
        m_changed.wait(lock, [&] { return !m_silent.contains(strName); });
        --m_nWaiting;
        m_changed.notify_all();
        const auto it = m_addresses.find(strName);
        return it == m_addresses.end() ? strName : it->second;
    }

  private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::map<std::string, std::string> m_addresses;
    std::set<std::string> m_silent;
    int m_nWaiting = 0;
};

// Another host that takes connections at a device's port.
class COtherHost {
  public:
    COtherHost(uint32_t nAddress, uint16_t nPort) : m_socket(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0)) {
        const int nOn = 1;  // for the port of a device that is off
        setsockopt(m_socket.Get(), SOL_SOCKET, SO_REUSEADDR, &nOn, sizeof(nOn));
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_port = htons(nPort);
        address.sin_addr.s_addr = htonl(nAddress);
        EXPECT_EQ(bind(m_socket.Get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)), 0);
        EXPECT_EQ(listen(m_socket.Get(), 5), 0);
    }
    CFileDescriptor Accept() const { return CFileDescriptor(accept(m_socket.Get(), nullptr, nullptr)); }
    bool TakeConnection() const { return bool(Accept()); }
    bool AwaitConnection() const {
        return Await([this] { return TakeConnection(); });
    }

  private:
    const CFileDescriptor m_socket;
};

class HostNames : public ApiTest {
  protected:
    HostNames() {
        QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
        m_names.Set("camera.test", "127.0.0.1");
    }
    ~HostNames() override { m_names.SetSilent("camera.test", false); }
    static int32_t LogInByName(const CSimulatedDevice& device) {
        LoginRequestV30 request = MakeLogin(device);
        SafeStrCopy(request.szAddress, std::string("camera.test"));
        return LogIn(request).lLoginID;
    }

    CNameServers& m_names = CNameServers::GetInstance();
};

TEST_F(HostNames, AreAskedAgainForAReconnection) {
    CSimulatedDevice device;
    const int32_t lLoginID = LogInByName(device);
    ASSERT_GT(lLoginID, 0);
    const COtherHost other(INADDR_LOOPBACK + 1, device.GetPort());
    m_names.Set("camera.test", "127.0.0.2");
    device.DropLinks();
    EXPECT_TRUE(other.AwaitConnection());
    m_names.Set("camera.test", "");
    EXPECT_TRUE(other.AwaitConnection());
    EXPECT_TRUE(other.AwaitConnection());
    m_names.Set("camera.test", "127.0.0.1");
    EXPECT_TRUE(m_events.AwaitEvent(Event("back", lLoginID)));
}

TEST_F(HostNames, HoldNobodyUpWhenTheirServersAreSilent) {
    constexpr int kLogins = 40;
    Intervals().nSubConnectMs = 300;
    CSimulatedDevice device;
    std::vector<int32_t> logins;
    for (int i = 0; i < kLogins; ++i)
        logins.push_back(LogInByName(device));
    logins.push_back(LogIn(device));
    m_names.SetSilent("camera.test", true);
    device.DropLinks();
    for (const int32_t lLoginID : logins)
        EXPECT_TRUE(m_events.AwaitEvent(Event("back", lLoginID)));  // at their last address
    const COtherHost other(INADDR_LOOPBACK + 1, device.GetPort());
    m_names.Set("camera.test", "127.0.0.2");
    m_names.SetSilent("camera.test", false);
    device.DropLinks();
    EXPECT_TRUE(other.AwaitConnection());
    Intervals().nSubConnectMs = 1500;
}

// By then another camera may have the address.
TEST_F(HostNames, AreNotTakenFromLateAnswersToTheLossBefore) {
    Intervals().nSubConnectMs = 300;
    CSimulatedDevice device;
    const int32_t lLoginID = LogInByName(device);
    m_names.SetSilent("camera.test", true);
    device.DropLinks();
    ASSERT_TRUE(m_events.AwaitEvent(Event("back", lLoginID)));  // at its last address
    const COtherHost other(INADDR_LOOPBACK + 1, device.GetPort());
    m_names.Set("camera.test", "127.0.0.2");
    m_names.SetSilent("camera.test", false);
    m_names.Set("camera.test", "127.0.0.1");
    device.DropLinks();
    EXPECT_TRUE(m_events.AwaitEvent(Event("back", lLoginID), 2));
    EXPECT_FALSE(other.TakeConnection());

    // Nor is a late failure an answer.
    m_names.SetSilent("camera.test", true);
    device.GoOffline();
    const COtherHost last(INADDR_LOOPBACK, device.GetPort());
    CFileDescriptor link;  // while it stands nobody asks
    EXPECT_TRUE(Await([&] { return bool(link = last.Accept()); }));
    m_names.Set("camera.test", "");
    m_names.SetSilent("camera.test", false);
    m_names.Set("camera.test", "127.0.0.2");
    link.Reset();
    EXPECT_TRUE(other.AwaitConnection());
    EXPECT_FALSE(last.TakeConnection());
    Intervals().nSubConnectMs = 1500;
}

}  // namespace

// In place of the system's.
int getaddrinfo(const char* szName, const char* szService, const addrinfo* pHints, addrinfo** ppFound) {
    static const auto pSystem = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    const std::string strName = szName ? CNameServers::GetInstance().Resolve(szName) : std::string();
    if (szName && strName.empty()) return EAI_NONAME;
    return pSystem(szName ? strName.c_str() : nullptr, szService, pHints, ppFound);
}
