#include "transport/nat/nat.h"

#include <string_view>

#include "transport/nat/links.h"

// Everything from one init to the next exit.
class CWQNat::CRun {
  public:
    CRun(CWQService::Settings settings, CWQCallbacks callbacks)
        : m_callbacks(std::move(callbacks)),
          m_service(std::move(settings),
                    {.onLinkMessage = [this](const auto& packet) { m_links.OnServiceMessage(packet); },
                     .onQueryAnswer = m_callbacks.onQueryAnswer}),
          m_links(m_service, m_callbacks) {}

    ~CRun() { Stop(); }

    void Stop() {
        m_service.Stop();
        m_links.Stop();
    }

    const CWQCallbacks m_callbacks;
    CWQService m_service;
    CWQLinks m_links;
};

namespace {

bool IsLinkId(int32_t nLinkId) {
    return nLinkId >= 1 && nLinkId <= CWQLinks::kMaxLinks;
}

}  // namespace

std::shared_ptr<CWQNat::CRun> CWQNat::GetRun() const {
    std::lock_guard lock(m_mutex);
    return m_run;
}

int32_t CWQNat::wq_nat_init(const char* szService, uint16_t nPort, const char* szLocalId, uint16_t nLocalPort,
                            CWQCallbacks callbacks) {
    const std::string_view strLocalId = szLocalId ? szLocalId : "";
    CWQService::Settings settings{.strAddress = szService ? szService : "",
                                  .nPort = nPort,
                                  .strLocalId = std::string(strLocalId.substr(0, strLocalId.find('@'))),
                                  .nLocalPort = nLocalPort};
    std::lock_guard starting(m_startMutex);
    StopRun();
    auto run = std::make_shared<CRun>(std::move(settings), std::move(callbacks));
    if (!run->m_service.Start()) return 0;
    std::lock_guard lock(m_mutex);
    m_run = std::move(run);
    return 1;
}

int32_t CWQNat::wq_nat_exit() {
    std::lock_guard starting(m_startMutex);
    StopRun();
    return 1;
}

// Its threads may call the client until they have ended, so no lock that those calls need is held meanwhile.
void CWQNat::StopRun() {
    std::shared_ptr<CRun> run;
    {
        std::lock_guard lock(m_mutex);
        run.swap(m_run);
    }
    if (run) run->Stop();
}

void CWQNat::wq_nat_set_key(const char* szKey) {
    if (const auto run = GetRun()) run->m_service.SetKey(szKey ? szKey : "");
}

int32_t CWQNat::wq_nat_get_status() const {
    const auto run = GetRun();
    return run ? run->m_service.GetStatus() : -1;
}

int32_t CWQNat::wq_nat_query(const char* szDeviceId, std::span<char> reply, std::string& strServiceText) const {
    const auto run = GetRun();
    if (!szDeviceId || !run) return -3;
    return run->m_service.Query(szDeviceId, reply, strServiceText);
}

int32_t CWQNat::Ask(std::string_view strDeviceId, CWQQuestion& question) const {
    const auto run = GetRun();
    return run ? run->m_service.Ask(strDeviceId, question) : -3;
}

std::optional<int32_t> CWQNat::TakeAnswer(const CWQQuestion& question, std::span<char> reply,
                                          std::string& strServiceText) const {
    const auto run = GetRun();
    return run ? run->m_service.TakeAnswer(question, {}, reply, strServiceText) : -3;
}

int32_t CWQNat::wq_nat_connect(const char* szPeerId, bool bWait,
                               const std::function<void(int32_t, uint32_t)>& onNumbered) {
    const auto run = GetRun();
    if (!szPeerId || !run || run->m_service.GetStatus() < 1) return -1;
    const auto link = run->m_links.Open(szPeerId, onNumbered);
    if (!link) return -2;
    return bWait ? link->AwaitConnected(NatTime(std::chrono::milliseconds(m_nTimeoutMs))) : link->GetId();
}

void CWQNat::wq_nat_close(int32_t nLinkId, uint32_t nSessionId) {
    const auto run = GetRun();
    const auto link = run ? run->m_links.Find(nLinkId, nSessionId) : nullptr;
    if (link) link->Close();
}

int32_t CWQNat::SendBlock(int32_t nLinkId, const CWQBlockType& type, std::span<const uint8_t> data, bool bWait,
                          uint32_t nSessionId) {
    if (!IsLinkId(nLinkId)) return -1;
    const auto run = GetRun();
    const auto link = run ? run->m_links.Find(nLinkId, nSessionId) : nullptr;
    return link ? link->Send(type, data, bWait) : 0;
}

bool CWQNat::HasPeerTakenAll(int32_t nLinkId, uint32_t nSessionId) const {
    const auto run = GetRun();
    const auto link = run ? run->m_links.Find(nLinkId, nSessionId) : nullptr;
    return !link || link->HasPeerTakenAll();
}

int32_t CWQNat::wq_nat_send_port(int32_t nLinkId, uint16_t nPort, std::span<const uint8_t> data, uint32_t nSessionId) {
    constexpr size_t kMaxPortData = 1400;
    if (nPort == 0) return -3;
    if (data.size() > kMaxPortData) return -2;
    if (!IsLinkId(nLinkId)) return -1;
    const auto run = GetRun();
    const auto link = run ? run->m_links.Find(nLinkId, nSessionId) : nullptr;
    return link && link->SendPortData(nPort, data) ? static_cast<int32_t>(data.size()) : 0;
}
