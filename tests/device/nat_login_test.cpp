// Logging in to a device behind a router, through the NAT-traversal service.
#include "device/session_fixture.h"
#include "transport/nat/nat_connection.h"
#include "transport/nat_service.h"

using testing::IsEmpty;

namespace {

// The device's own client of the service: each link to it ends at the simulated device.
class CNatDevice {
  public:
    CNatDevice(const CNatService& service, const CSimulatedDevice& device) : m_nPort(device.GetPort()) {
        m_nat.wq_nat_init(service.GetAddress(), service.GetPort(), device.GetSettings().strSerial.c_str(), 0,
                          {.onConnected = [this](int32_t nLink) { Open(nLink); },
                           .onDisconnected = [this](int32_t nLink, int32_t) { Close(nLink); },
                           .onData = [this](int32_t nLink, auto data) { Pass(nLink, data); }});
        EXPECT_TRUE(Await([this] { return m_nat.wq_nat_get_status() > 0; }));
    }
    ~CNatDevice() {
        m_nat.wq_nat_exit();
        for (auto& [nLink, pLink] : m_links)
            pLink->Join();
    }

  private:
    struct CLink {
        CFileDescriptor socket = MakeTcpSocket();
        std::thread thread;
        void Join() {
            shutdown(socket.Get(), SHUT_RDWR);
            if (thread.joinable()) thread.join();
        }
    };

    void Open(int32_t nLink) {
        auto pLink = std::make_unique<CLink>();
        StartConnect(pLink->socket.Get(), {TextToIpv4("127.0.0.1"), m_nPort});
        EXPECT_TRUE(WaitConnected(pLink->socket.Get(), 10s));
        pLink->thread = std::thread([this, nLink, nSocket = pLink->socket.Get()] {
            uint8_t buffer[4096];
            for (;;) {
                pollfd item{nSocket, POLLIN, 0};
                poll(&item, 1, -1);
                const ssize_t n = recv(nSocket, buffer, sizeof(buffer), 0);
                if (n <= 0) return m_nat.wq_nat_close(nLink);
                m_nat.wq_nat_send(nLink, std::span(buffer, static_cast<size_t>(n)), true);
            }
        });
        std::lock_guard lock(m_mutex);
        m_links[nLink] = std::move(pLink);
    }
    void Pass(int32_t nLink, std::span<const uint8_t> data) {
        std::lock_guard lock(m_mutex);
        if (m_links.count(nLink) == 0) return;
        EXPECT_EQ(send(m_links[nLink]->socket.Get(), data.data(), data.size(), MSG_NOSIGNAL),
                  static_cast<ssize_t>(data.size()));
    }
    void Close(int32_t nLink) {
        std::unique_lock lock(m_mutex);
        const auto node = m_links.extract(nLink);
        lock.unlock();
        if (!node.empty()) node.mapped()->Join();
    }

    const uint16_t m_nPort;
    std::mutex m_mutex;
    std::map<int32_t, std::unique_ptr<CLink>> m_links;
    CWQNat m_nat;
};

}  // namespace

using CDeviceCommMdlNat = SessionFixture;

TEST_F(CDeviceCommMdlNat, LogsInBySerial) {
    const CNatSeconds seconds(100);
    CNatService service;
    CSimulatedDevice device({.nVersion = 5, .nChannels = 2, .bQuick = false});
    const CNatDevice natDevice(service, device);
    ASSERT_EQ(WQNatGlobalInit(service.GetAddress(), service.GetPort()), 1);
    for (const uint32_t nKind : {12, 13}) {
        CTestLogin login(device, {.nKind = nKind, .strSerial = device.GetSettings().strSerial});
        ASSERT_TRUE(login.IsAccepted());
        device.WaitForLinks(CDeviceLink::kSub, 1);
        device.WaitForLinks(CDeviceLink::kMedia, 2);
        EXPECT_EQ(login.AskInfo(7), device.GetSettings().strSerial);
        EXPECT_EQ(device.WaitFor(0xD2).GetVersion(), nKind == 12 ? 6 : 3);
        EXPECT_THAT(device.GetFaults(), IsEmpty());
        login.LogOut();
        device.WaitForLinks(CDeviceLink::kMain, 0);
        device.ForgetRequests();
    }
    WQNatGlobalCleanup();
}
