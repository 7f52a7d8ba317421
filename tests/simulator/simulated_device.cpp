/*
 * Plays a device for whoever connects to it. Each frame comes in on the loop's thread, where F6
 * pieces are joined, the request is kept and checked, and an answer is made by a rule of the test
 * or by the device itself. A disturbance may then spoil, hold or delay that answer. What a link is
 * follows from the answers that go out on it, so a rule's own login answer counts too. The test's
 * threads share rules, requests and links with that thread under m_mutex, and reach streams and
 * held answers through m_loop.Call. Waiting functions sleep on m_changed, which is notified when a
 * request is kept or a link changes.
 */
#include "simulator/simulated_device.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "runtime/byte_writer.h"

namespace {

constexpr size_t kRequestsKept = 20000;
constexpr std::chrono::seconds kDeadline{30};
constexpr uint64_t kCallLimit = 1U << 28;  // bytes of one F6 call

// The protocol version that a request has to carry.
uint8_t GetExpectedVersion(const CDeviceRequest& request) {
    // An 0x1D with an empty body is held to version 6, with a body to version 5.
    const bool bTalk = request.GetCommand() == 0x1D && !request.GetBody().empty();
    return bTalk || request.GetCommand() == 0xC1 ? 5 : 6;
}

// An 0xF1 may come on a link without a session, because it names its login in its own header at
// byte 8.
bool NeedsLogin(uint8_t nCommand) {
    return nCommand != 0xF1 && nCommand != 0xA1 && nCommand != 0x81;
}

// The commands of one playback share this name, so that 0xC9 and 0xCC find what 0xC2 or 0xCB
// started. Link 3 with 1 in byte 26 and 0 in byte 8 gives "playback 3.1.0".
std::string GetPlaybackName(const CDeviceRequest& request) {
    return "playback " + std::to_string(request.m_nLink) + "." + std::to_string(request.Get8(26)) + "." +
           std::to_string(request.Get8(8));
}

}  // namespace

CSimulatedDevice::CSimulatedDevice(const CDeviceSettings& settings)
    : m_settings(settings), m_memory(settings), m_logins(settings), m_loop(*this, settings.nPort), m_streams(m_loop) {
    // Starts only when all members exist, since the loop's thread uses them from its first
    // callback on.
    m_loop.Start();
}

CSimulatedDevice::~CSimulatedDevice() {
    // Ends the callbacks while the members that they use still exist.
    m_loop.Stop();
}

// What it answers -----------------------------------------------------------------------------------------------------

void CSimulatedDevice::On(CAsked asked, Answer answer) {
    std::lock_guard lock(m_mutex);
    // At the front, where MakeAnswer meets it before older rules for the same request. Those stay
    // in the list: a null function hides them and doesn't remove them.
    m_rules.push_front({std::move(asked), std::move(answer)});
}

void CSimulatedDevice::SetAnswer(uint8_t nCommand, uint8_t nType, std::string strBody) {
    m_memory.SetAnswer(nCommand, nType, CDeviceFrame(0, std::move(strBody)));
}

void CSimulatedDevice::SetAnswer(uint8_t nCommand, uint8_t nType, CDeviceFrame frame) {
    m_memory.SetAnswer(nCommand, nType, std::move(frame));
}

void CSimulatedDevice::SetConfig(int nType, std::string strBlock, uint32_t nParameter) {
    m_memory.SetConfig(nType, nParameter, std::move(strBlock));
}

std::string CSimulatedDevice::GetConfig(int nType, uint32_t nParameter) const {
    return m_memory.GetConfig(nType, nParameter);
}

void CSimulatedDevice::SetF5(const std::string& strName, const std::string& strJson, const F5Parameters& parameters) {
    m_memory.SetF5(strName, strJson, parameters);
}

CJson CSimulatedDevice::GetF5(const std::string& strName, const F5Parameters& parameters) const {
    return m_memory.GetF5(strName, parameters);
}

void CSimulatedDevice::SetF6(const std::string& strMethod, const std::string& strParams, std::string strTail) {
    m_memory.SetF6(strMethod, strParams, std::move(strTail));
}

void CSimulatedDevice::SetF6Config(const std::string& strName, const std::string& strTable) {
    m_memory.SetF6Config(strName, strTable);
}

CJson CSimulatedDevice::GetF6Config(const std::string& strName) const {
    return m_memory.GetF6Config(strName);
}

void CSimulatedDevice::SetChannelNames(std::vector<std::string> names) {
    m_memory.SetChannelNames(std::move(names));
}

std::vector<std::string> CSimulatedDevice::GetChannelNames() const {
    return m_memory.GetChannelNames();
}

// Uses the session counter, the logins and the streams without a lock, so it has to run on the
// device's thread. Live view and playback commands return no frames; their effect is on the
// streams, and Send drops an empty answer.
CFrames CSimulatedDevice::AnswerItself(const CDeviceRequest& request) {
    if (CLoginDesk::IsLogin(request)) {
        std::string strFault;
        // Each login request takes a number, the first 0x1001, so that no two share one.
        // AnswerSubConnection relies on the numbers rising.
        CDeviceFrame answer = m_logins.Answer(request, ++m_nLastSession, strFault);
        if (!strFault.empty()) ReportFault(request, strFault);
        return answer;
    }
    switch (request.GetCommand()) {
        case 0x11:
            AnswerLiveView(request);
            return {};
        case 0xC2:
        case 0xC9:
        case 0xCB:
        case 0xCC:
            AnswerPlayback(request);
            return {};
        case 0xF1:
            return AnswerSubConnection(request);
        default:
            return m_memory.Answer(request);
    }
}

// What goes wrong -----------------------------------------------------------------------------------------------------

void CSimulatedDevice::Disturb(CAsked asked, CDisturbance disturbance, int nTimes) {
    std::lock_guard lock(m_mutex);
    // The newest rule comes first. Once its nTimes are used up, TakeDisturbance passes over it to
    // an older one that matches.
    m_disturbances.push_front({std::move(asked), disturbance, nTimes});
}

void CSimulatedDevice::StopDisturbing() {
    std::lock_guard lock(m_mutex);
    // Answers that are already held or delayed carry a copy of their disturbance and aren't
    // changed by this.
    m_disturbances.clear();
}

void CSimulatedDevice::Stall() {
    // m_bStalls has no lock, so it is changed on the thread where Send reads it.
    m_loop.Call([this] { m_bStalls = true; });
}

void CSimulatedDevice::ReleaseAnswers() {
    m_loop.Call([this] {
        m_bStalls = false;
        // Takes the list out of m_held before the first answer goes out, so that none is sent
        // again at the next release.
        for (const auto& deliver : std::exchange(m_held, {}))
            deliver();
    });
}

void CSimulatedDevice::DropLinks(bool bReset) {
    m_loop.Call([this, bReset] {
        // Runs over a copy of the links, because OnClosed takes each closed one out of m_links.
        for (const CDeviceLink& link : GetLinks())
            m_loop.Close(link.nId, bReset);
    });
}

void CSimulatedDevice::DropLink(int nLink, bool bReset) {
    m_loop.Call([this, nLink, bReset] { m_loop.Close(nLink, bReset); });
}

void CSimulatedDevice::GoOffline() {
    m_loop.Call([this] {
        // Comes before the drop, so that a client can't connect again in between.
        m_loop.StopListening();
        DropLinks();
    });
}

void CSimulatedDevice::GoOnline() {
    m_loop.Call([this] { m_loop.Listen(); });
}

// What it was asked ---------------------------------------------------------------------------------------------------

std::vector<CDeviceRequest> CSimulatedDevice::GetRequests(const CAsked& asked) const {
    std::vector<CDeviceRequest> requests;
    std::lock_guard lock(m_mutex);
    std::copy_if(m_requests.begin(), m_requests.end(), std::back_inserter(requests), asked);
    return requests;
}

CDeviceRequest CSimulatedDevice::WaitFor(const CAsked& asked, size_t n) const {
    CDeviceRequest found;
    size_t nNext = 0;
    const auto find = [&] {
        // nNext counts all requests since the start, also those no longer kept, so that each is
        // looked at once however often the wait wakes up. With 5 forgotten and 3 kept it goes
        // through 5, 6 and 7, which are entries 0 to 2. The maximum skips what was dropped while
        // this waited.
        for (nNext = std::max(nNext, m_nForgotten); nNext < m_nForgotten + m_requests.size();) {
            const CDeviceRequest& request = m_requests[nNext++ - m_nForgotten];
            // n keeps its value from one wake-up to the next. With n = 2 the first match brings it
            // to 1 and is passed over, the second brings it to 0 and is taken. It counts from 1.
            if (!asked(request) || --n > 0) continue;
            // A copy, since the entry may be gone once the lock is released.
            found = request;
            return true;
        }
        return false;
    };
    Wait(find, "a request");
    m_loop.Call([] {});  // by then it has done what the request asks
    return found;
}

void CSimulatedDevice::ForgetRequests() {
    std::lock_guard lock(m_mutex);
    // Moves the base on by as much as the queue loses, so that the positions of a running WaitFor
    // stay right.
    m_nForgotten += m_requests.size();
    m_requests.clear();
}

std::vector<CDeviceLink> CSimulatedDevice::GetLinks() const {
    std::vector<CDeviceLink> links;
    std::lock_guard lock(m_mutex);
    for (const auto& [nId, link] : m_links)
        links.push_back(link);
    return links;
}

size_t CSimulatedDevice::CountLinks(CDeviceLink::EKind eKind) const {
    const std::vector<CDeviceLink> links = GetLinks();
    return static_cast<size_t>(
        std::count_if(links.begin(), links.end(), [eKind](const CDeviceLink& link) { return link.eKind == eKind; }));
}

void CSimulatedDevice::WaitForLinks(CDeviceLink::EKind eKind, size_t nLinks) const {
    const auto isKind = [eKind](const auto& entry) { return entry.second.eKind == eKind; };
    // Reads m_links directly, because Wait calls this with m_mutex held and GetLinks would lock it
    // a second time.
    Wait([&] { return static_cast<size_t>(std::count_if(m_links.begin(), m_links.end(), isKind)) == nLinks; }, "links");
}

std::vector<std::string> CSimulatedDevice::GetFaults() const {
    std::lock_guard lock(m_mutex);
    return m_faults;
}

// The condition is tested at once and after each notification, with m_mutex held, so it must not
// call functions that lock. Not for the device's own thread: the requests and links waited for are
// brought by it.
template <class Condition>
void CSimulatedDevice::Wait(Condition condition, const char* szFor) const {
    std::unique_lock lock(m_mutex);
    if (!m_changed.wait_for(lock, kDeadline, condition))
        throw std::runtime_error(std::string("the simulated device waited in vain for ") + szFor);
}

// What it says unasked ------------------------------------------------------------------------------------------------

size_t CSimulatedDevice::Push(const CFrames& frames) {
    return SendTo(frames, [](const CDeviceLink& link) { return link.eKind == CDeviceLink::kMain; });
}

size_t CSimulatedDevice::PushMedia(uint8_t nChannel, const CFrames& frames) {
    return SendTo(frames, [nChannel](const CDeviceLink& link) {
        return link.eKind == CDeviceLink::kMedia && link.nChannel == nChannel;
    });
}

void CSimulatedDevice::PushTo(int nLink, const CFrames& frames) {
    SendTo(frames, [nLink](const CDeviceLink& link) { return link.nId == nLink; });
}

// These frames don't pass through Send and Deliver. No stall or disturbance touches them, and they
// don't change what a link is.
size_t CSimulatedDevice::SendTo(const CFrames& frames, const std::function<bool(const CDeviceLink&)>& isMeant) {
    size_t nLinks = 0;
    m_loop.Call([&] {
        const std::string strBytes = frames.Encode();
        for (const CDeviceLink& link : GetLinks()) {
            if (!isMeant(link)) continue;
            m_loop.Send(link.nId, strBytes);
            ++nLinks;
        }
    });
    return nLinks;
}

void CSimulatedDevice::SetLiveStream(CStreamPlan plan) {
    std::lock_guard lock(m_mutex);
    // A stream copies the plan when it starts, so a new plan counts from the next start on.
    m_livePlan = std::move(plan);
}

void CSimulatedDevice::SetPlaybackStream(CStreamPlan plan) {
    std::lock_guard lock(m_mutex);
    m_playbackPlan = std::move(plan);
}

void CSimulatedDevice::StartStream(int nLink, const std::string& strName, CDeviceFrame frame, CStreamPlan plan) {
    // The references stay valid because Call returns only when the function has run.
    m_loop.Call([&] { m_streams.Start(nLink, strName, std::move(frame), std::move(plan)); });
}

void CSimulatedDevice::StopStream(const std::string& strName) {
    m_loop.Call([&] { m_streams.Stop(strName); });
}

int CSimulatedDevice::Register(uint16_t nPort) {
    int nLink = 0;
    m_loop.Call([&] { nLink = DialIn(nPort, 1, -1); });
    return nLink;
}

int CSimulatedDevice::RegisterSub(uint16_t nPort, uint8_t nType, int nChannel) {
    int nLink = 0;
    m_loop.Call([&] { nLink = DialIn(nPort, nType, nChannel); });
    return nLink;
}

// Has to run on the device's thread. Gives 0, and enters no link, when nobody can be reached at
// the port.
int CSimulatedDevice::DialIn(uint16_t nPort, uint8_t nType, int nChannel) {
    CDeviceLink link{.nId = m_loop.Dial(nPort), .nType = nType, .bDialled = true};
    if (link.nId == 0) return 0;
    m_nServerPort = nPort;
    // A link of type 1 stays kNew until a login answer passes through FollowAnswer. The others
    // have no login of their own and take over the session of one that the device dialled.
    if (nType != 1) {
        link.eKind = nType == 3 ? CDeviceLink::kSub : CDeviceLink::kMedia;
        link.nChannel = static_cast<uint8_t>(std::max(nChannel, 0));
        // With several such logins the link with the highest id counts, as the links come in the
        // order of their ids. With none the session stays 0.
        for (const CDeviceLink& main : GetLinks())
            if (main.bDialled && main.eKind == CDeviceLink::kMain) link.nSession = main.nSession;
    }
    ChangeLink(link);

    std::string strRecord(192, '\0');
    CFieldWriter record(strRecord.data(), strRecord.size());
    record.TextAt(0, 16, "127.0.0.1");
    record.U32At(16, GetPort());
    record.U32At(20, m_settings.nChannels);
    record.TextAt(56, 56, "02:00:00:00:00:01");
    record.TextAt(112, 80, m_settings.strSerial);
    CDeviceFrame frame(0xB4, strRecord);
    // The frame counts channels from 1, and 0 stands for none: channel 2 goes out as 3, and -1 as
    // 0. In CDeviceLink -1 becomes channel 0.
    frame.Set8(8, 7).Set8(9, nType).Set16(10, static_cast<uint16_t>(nChannel + 1));
    m_loop.Send(link.nId, frame.Encode());
    return link.nId;
}

// On the device's thread ----------------------------------------------------------------------------------------------

void CSimulatedDevice::OnOpened(int nLink) {
    // Starts as kNew with session 0, so that CheckRequest refuses whatever needs a login.
    ChangeLink({.nId = nLink});
}

void CSimulatedDevice::OnClosed(int nLink) {
    m_streams.StopAll(nLink);
    m_logins.Forget(nLink);
    // The keys are ordered by link and then by id. For link 4 this erases from (4, 0) up to, but
    // not including, (5, 0), which is every unfinished call of that link.
    m_pieces.erase(m_pieces.lower_bound({nLink, 0}), m_pieces.lower_bound({nLink + 1, 0}));
    std::lock_guard lock(m_mutex);
    m_links.erase(nLink);
    m_changed.notify_all();
}

void CSimulatedDevice::OnFrame(int nLink, CDeviceFrame frame) {
    const CDeviceLink link = GetLink(nLink);
    CDeviceRequest request;
    static_cast<CDeviceFrame&>(request) = std::move(frame);
    request.m_nLink = nLink;
    request.m_nSession = link.nSession;
    try {
        // A piece that doesn't complete its call ends here, so a call in pieces is kept and
        // answered once, as one request.
        if (request.GetCommand() == 0xF6 && !JoinPieces(request)) return;
        const bool bJson = request.GetCommand() == 0xF5 || request.GetCommand() == 0xF6;
        const bool bReadable = !bJson || request.ParseJson();
        // Comes before the checks, so that a test can also look at requests that are unreadable or
        // refused.
        Keep(request);
        if (!bReadable) return ReportFault(request, "a body that is no JSON");
        if (!CheckRequest(request, link)) return;
        const CFrames answer = MakeAnswer(request);
        // The disturbance is looked up after the answer is made. A request that is refused, or
        // whose answer throws, uses up none of a rule's nTimes, while one with an empty answer
        // does.
        Send(nLink, answer, TakeDisturbance(request));
    } catch (const std::exception& error) {
        ReportFault(request, error.what());
    }
}

// True when the call is complete.
bool CSimulatedDevice::JoinPieces(CDeviceRequest& request) {
    const std::pair<int, uint32_t> key(request.m_nLink, request.Get32(8));
    const uint32_t nJson = request.Get32(16);
    // Added in 64 bits, as the sum of two 32-bit lengths could wrap and pass the limit below.
    const uint64_t nTotal = uint64_t{nJson} + request.Get32(20);
    CPieces& pieces = m_pieces[key];
    // A piece's number is the count of those before it, in one byte: the 257th carries 0 again.
    const bool bInOrder = request.Get8(15) == static_cast<uint8_t>(pieces.sizes.size());
    pieces.strBody += request.GetBody();
    pieces.sizes.push_back(request.GetBody().size());
    // A bad piece discards the whole call. A later piece of it then meets an empty entry and is
    // reported as well, unless its number is 0.
    if (!bInOrder || nTotal > kCallLimit || pieces.strBody.size() > nTotal) {
        m_pieces.erase(key);
        ReportFault(request, "a piece with a wrong number or length");
        return false;
    }
    if (pieces.strBody.size() < nTotal) return false;
    // The JSON comes first and the tail after it. With lengths 100 and 20, bytes 100 to 119 are
    // the tail, which must be copied out before the body is cut to 100.
    request.m_strTail = pieces.strBody.substr(nJson);
    pieces.strBody.resize(nJson);
    request.SetBody(std::move(pieces.strBody));
    request.m_pieces = std::move(pieces.sizes);
    // Comes last, since pieces refers to this entry.
    m_pieces.erase(key);
    return true;
}

// Reports what a device would not understand; false when it gets no answer.
bool CSimulatedDevice::CheckRequest(const CDeviceRequest& request, const CDeviceLink& link) {
    const uint8_t nCommand = request.GetCommand();
    // A fault alone doesn't stop the answer; only the checks that return false do.
    if ((request.Get8(3) & 15) != 8) ReportFault(request, "a wrong header length");
    if (CLoginDesk::IsLogin(request)) {
        if (request.GetVersion() != 6 && request.GetVersion() != 3) ReportFault(request, "a wrong version");
        // The mark is 2 only for a version 6 login on a link that the device dialled. A version 3
        // login there carries 0, like all logins on links that the client opened.
        if (request.Get8(29) != (link.bDialled && request.GetVersion() == 6 ? 2 : 0))
            ReportFault(request, "a wrong mark of who dialled");
        return true;
    }
    if (request.GetVersion() != GetExpectedVersion(request)) ReportFault(request, "a wrong version");
    if (link.nSession == 0 && NeedsLogin(nCommand)) {
        ReportFault(request, "a request before the login");
        return false;
    }
    if ((nCommand == 0xA3 || nCommand == 0xC1 || nCommand == 0xC6) && request.GetHeader(8, 6) != "config") {
        ReportFault(request, "no \"config\" in the header");
        return false;
    }
    // An F6 call names its session twice, in the header and in the JSON, and both have to match.
    // For F6 the link's session can't be 0 here, as the login check above has returned then.
    const bool bSession = request.Get32(24) == link.nSession && request.GetJson()["session"].Or(0U) == link.nSession;
    if (nCommand == 0xF6 && !bSession) {
        ReportFault(request, "a session that isn't the login's");
        return false;
    }
    return true;
}

void CSimulatedDevice::ReportFault(const CDeviceRequest& request, const std::string& strFault) {
    char szCommand[16];
    std::snprintf(szCommand, sizeof(szCommand), "0x%02X: ", request.GetCommand());
    std::fprintf(stderr, "simulated device %u: %s%s\n", GetPort(), szCommand, strFault.c_str());
    // Locks m_mutex itself, so callers must not hold it.
    std::lock_guard lock(m_mutex);
    m_faults.push_back(szCommand + strFault);
}

void CSimulatedDevice::Keep(const CDeviceRequest& request) {
    std::lock_guard lock(m_mutex);
    m_requests.push_back(request);
    if (m_requests.size() > kRequestsKept) {
        m_requests.pop_front();
        ++m_nForgotten;
    }
    // Wakes WaitFor before the request is answered, which is why that function passes through the
    // loop once more before it returns.
    m_changed.notify_all();
}

CFrames CSimulatedDevice::MakeAnswer(const CDeviceRequest& request) {
    Answer answer;
    {
        std::lock_guard lock(m_mutex);
        // The question runs with m_mutex held, so it must not call the device. The answer is
        // copied and runs after the lock is released: it may call the device, and stays whole if
        // the rules change meanwhile.
        const auto it = std::find_if(m_rules.begin(), m_rules.end(), [&](CRule& rule) { return rule.asked(request); });
        if (it != m_rules.end()) answer = it->answer;
    }
    return answer ? answer(request) : AnswerItself(request);
}

CDisturbance CSimulatedDevice::TakeDisturbance(const CDeviceRequest& request) {
    std::lock_guard lock(m_mutex);
    for (CDisturbanceRule& rule : m_disturbances) {
        // The first match is the only one that counts; disturbances don't add up.
        if (rule.nTimes == 0 || !rule.asked(request)) continue;
        --rule.nTimes;
        return rule.disturbance;
    }
    return {};
}

void CSimulatedDevice::Send(int nLink, const CFrames& frames, const CDisturbance& disturbance) {
    // With no copies nothing happens at all, not even the drop. An empty answer goes on only when
    // the link is to be dropped after it.
    if (disturbance.nCopies == 0 || (frames.empty() && !disturbance.dropAfter)) return;
    // The content is spoiled now, the bytes when the answer goes out. The link also changes only
    // then: a held login answer leaves it without a session until the release. All is captured by
    // value, as this may run long after the request.
    const auto deliver = [this, nLink, answer = SpoilContent(frames, disturbance), disturbance] {
        Deliver(nLink, answer, disturbance);
    };
    // Holding comes before the delay, so a held answer goes out at the release without waiting any
    // further.
    if (disturbance.bHold || m_bStalls) {
        m_held.emplace_back(deliver);
    } else if (disturbance.delay.count() > 0) {
        m_loop.After(disturbance.delay, deliver);
    } else {
        deliver();
    }
}

void CSimulatedDevice::Deliver(int nLink, const CFrames& frames, const CDisturbance& disturbance) {
    // Comes before the sending, so that a test whose client has its login answer already finds the
    // link logged in.
    for (const CDeviceFrame& frame : frames)
        FollowAnswer(nLink, frame);
    m_loop.Send(nLink, SpoilBytes(frames, disturbance), disturbance.bSingleBytes);
    if (disturbance.dropAfter) m_loop.Close(nLink);
}

// A link is what the answers on it have made it, whoever wrote them.
void CSimulatedDevice::FollowAnswer(int nLink, const CDeviceFrame& answer) {
    CDeviceLink link = GetLink(nLink);
    // A held or delayed answer can outlive its link. GetLink then gives id 0, and ChangeLink would
    // enter a link that doesn't exist.
    if (link.nId == 0) return;
    if (answer.GetCommand() == 0xB0 && answer.Get8(8) == 0) {
        link.eKind = CDeviceLink::kMain;
        link.nSession = answer.Get32(16);
        ChangeLink(link);
    } else if (answer.GetCommand() == 0xF1 && (answer.Get8(14) == 0 || answer.Get8(14) == 2)) {
        link.nType = answer.Get8(12);
        link.eKind = link.nType == 1 ? CDeviceLink::kMedia : CDeviceLink::kSub;
        // The answer counts channels from 1: a 3 there is channel 2.
        if (link.nType == 1) link.nChannel = static_cast<uint8_t>(answer.Get8(13) - 1);
        link.nSession = answer.Get32(8);
        ChangeLink(link);
    }
}

CDeviceFrame CSimulatedDevice::AnswerSubConnection(const CDeviceRequest& request) {
    const uint32_t nSession = request.Get32(8);
    const std::vector<CDeviceLink> links = GetLinks();
    const bool bKnown = std::any_of(links.begin(), links.end(), [nSession](const CDeviceLink& link) {
        return link.eKind == CDeviceLink::kMain && link.nSession == nSession;
    });
    // A logout can overtake the first words of another link.
    const bool bEnded = nSession > m_nNoSession && nSession <= m_nLastSession;
    // An ended login that this device numbered is refused with 1 but is no fault. After three
    // login requests that range is 0x1001 to 0x1003.
    if (!bKnown && !bEnded) ReportFault(request, "a connection to a login that never was");
    CDeviceFrame answer(0xF1);
    answer.Set32(8, nSession).Set8(12, request.Get8(12)).Set8(13, request.Get8(13));
    return answer.Set8(14, bKnown ? 0 : 1);
}

// The request says for each channel whether its stream of one kind shall run. Snapshots, and media that doesn't come
// over TCP, are left to the test.
void CSimulatedDevice::AnswerLiveView(const CDeviceRequest& request) {
    static constexpr uint8_t kStreamTypes[] = {0, 5, 6, 7};
    if (request.Get8(26) != 0 || request.Get8(28) == 10) return;
    const std::string& strStreams = request.GetBody();
    for (size_t i = 0; i < std::min<size_t>(strStreams.size(), 64); ++i) {
        const auto nStream = static_cast<uint8_t>(strStreams[i]);
        if (nStream > 3) continue;
        const auto nChannel = static_cast<uint8_t>(i);
        const std::string strName =
            "live " + std::to_string(request.m_nSession) + "." + std::to_string(i) + "." + std::to_string(nStream);
        // Two bits for each channel, spread over 16 bytes: channel 18 has bits 2 and 3 of byte 10.
        // Four pairs in each byte make the 64 channels of the loop. Only the value 1 runs the
        // stream; the others stop it.
        if ((request.Get8(8 + i % 16) >> (2 * (i / 16)) & 3) != 1) {
            m_streams.Stop(strName);
            continue;
        }
        std::unique_lock lock(m_mutex);
        const CStreamPlan plan = m_livePlan;
        // Unlocked before FindMediaLink, which locks m_mutex again through GetLinks.
        lock.unlock();
        CDeviceFrame frame(0xBC);
        frame.Set8(8, nChannel).Set8(24, kStreamTypes[nStream]);
        m_streams.Start(FindMediaLink(request, nChannel), strName, frame, plan);
    }
}

// The channel's own link, which a device that dialled in opens itself; else the one that the request came on.
int CSimulatedDevice::FindMediaLink(const CDeviceRequest& request, uint8_t nChannel) {
    for (const CDeviceLink& link : GetLinks())
        if (link.eKind == CDeviceLink::kMedia && link.nSession == request.m_nSession && link.nChannel == nChannel)
            return link.nId;
    // A device with one channel, or one that the client connected to, doesn't dial. With a single
    // login the dialled link has its session and this channel, so the next request finds it in the
    // loop above.
    const bool bDials = GetLink(request.m_nLink).bDialled && m_settings.nChannels > 1;
    const int nLink = bDials ? DialIn(m_nServerPort, 2, nChannel) : 0;
    // When dialling fails, the media goes over the link of the request.
    return nLink != 0 ? nLink : request.m_nLink;
}

void CSimulatedDevice::AnswerPlayback(const CDeviceRequest& request) {
    const std::string strName = GetPlaybackName(request);
    if (request.GetCommand() == 0xC9) return m_streams.Stop(strName);
    if (request.GetCommand() == 0xCC) return m_streams.Pause(strName, request.Get8(1) == 0);
    std::unique_lock lock(m_mutex);
    const CStreamPlan plan = m_playbackPlan;
    lock.unlock();
    CDeviceFrame frame(0xBB);
    frame.Set8(8, request.Get8(8)).Set8(26, request.Get8(26));
    CDeviceFrame last = frame;
    // A repeated request replaces the running stream of that name.
    m_streams.Stop(strName);
    // last is a copy, so the value at byte 15 doesn't get into frame.
    m_streams.Start(request.m_nLink, strName, frame, plan, last.Set32(15, 18));
}

CDeviceLink CSimulatedDevice::GetLink(int nLink) const {
    std::lock_guard lock(m_mutex);
    const auto it = m_links.find(nLink);
    // An unknown or closed link gives the default one, whose id 0 belongs to no link.
    return it == m_links.end() ? CDeviceLink() : it->second;
}

void CSimulatedDevice::ChangeLink(const CDeviceLink& link) {
    std::lock_guard lock(m_mutex);
    // Replaces the whole entry. A caller that changes a link starts from GetLink's copy and stays
    // on the device's thread, or a change in between would be lost.
    m_links[link.nId] = link;
    m_changed.notify_all();
}
