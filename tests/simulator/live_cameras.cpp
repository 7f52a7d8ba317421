/*
 * Records which streams a client has asked for and by which way, and sends the test's bytes along
 * it. The device's handlers fill the record: OnLiveRequest for command 0x11, OnF6Call for the
 * devVideoInput calls. Send waits until a stream is in running, copies its route and cuts the
 * bytes into frames for a link or a UDP socket. One mutex guards the record, and the handlers
 * signal changes through one condition variable. DialFor and OfferDatagrams have to come before
 * the requests they are meant to affect, because a route is fixed when the request arrives.
 */
#include "simulator/live_cameras.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <condition_variable>
#include <cstring>
#include <stdexcept>

#include "runtime/byte_writer.h"

namespace {

constexpr std::chrono::seconds kDeadline{20};
// Byte 24 of a video frame by stream index, so an index has to be 0 to 3.
constexpr uint8_t kStreamTypes[] = {0, 5, 6, 7};

// Where a stream goes.
struct Route {
    int nLink = 0;
    std::optional<sockaddr_in> datagrams{};
    int nF6Session = 0;
    int nF6Channel = 0;  // as it was set up
};

sockaddr_in MakeAddress(uint32_t nAddress, int nPort) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = nAddress;
    address.sin_port = htons(static_cast<uint16_t>(nPort));
    return address;
}

}  // namespace

struct CLiveCameras::State {
    explicit State(CSimulatedDevice& device_) : device(device_) {
        const in_addr loopback{htonl(INADDR_LOOPBACK)};
        setsockopt(nSocket, IPPROTO_IP, IP_MULTICAST_IF, &loopback, sizeof(loopback));
    }
    ~State() { close(nSocket); }

    void OnLiveRequest(const CDeviceRequest& request);
    CFrames OnF6Call(const CDeviceRequest& call);
    int FindLink(const CDeviceRequest& request, int nChannel);
    CFrames MakePiece(const Stream& stream, const Route& route, std::string strPiece) const;
    template <class Condition>
    bool Await(Condition condition) {
        // The lock is released while waiting, so the handlers can get in, but it is held whenever
        // the condition runs.
        std::unique_lock lock(mutex);
        return changed.wait_for(lock, kDeadline, condition);
    }

    CSimulatedDevice& device;
    const int nCombined = device.GetSettings().nChannels;
    const int nSocket = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);

    std::mutex mutex;  // guards all that follows
    std::condition_variable changed;
    uint16_t nServerPort = 0;
    uint32_t nGroups[2] = {};
    int nFirstPort = 0;
    std::map<Stream, Route> running;
    std::map<int, std::pair<Stream, Route>> sessions;
    int nLastSession = 40;
};

// A media link of the same session and channel wins. Failing that, a single channel gets a new
// link if there is a server port to dial; otherwise the link of the request itself is used.
int CLiveCameras::State::FindLink(const CDeviceRequest& request, int nChannel) {
    for (const CDeviceLink& link : device.GetLinks()) {
        const bool bOwn = link.eKind == CDeviceLink::kMedia && link.nSession == request.m_nSession;
        if (bOwn && link.nChannel == nChannel) return link.nId;
    }
    return nServerPort != 0 && nChannel != nCombined ? device.RegisterSub(nServerPort, 2, nChannel) : request.m_nLink;
}

void CLiveCameras::State::OnLiveRequest(const CDeviceRequest& request) {
    const std::string& strBody = request.GetBody();
    if (request.Get8(28) == 10 || strBody.empty()) return;
    std::lock_guard lock(mutex);
    // Signalling before the changes is enough: the lock is held to the end, so a waiter looks
    // again only after them.
    changed.notify_all();
    // One stream to an address that the client names: address in bytes 0 to 3, port in 4 and 5,
    // channel in 6, 1 for start in 7, index in 8.
    if (request.Get8(26) == 1) {
        uint32_t nAddress = 0;
        uint16_t nPort = 0;
        std::memcpy(&nAddress, &strBody.at(0), sizeof(nAddress));
        std::memcpy(&nPort, &strBody.at(4), sizeof(nPort));
        const Stream stream{strBody.at(6), strBody.at(8)};
        running.erase(stream);
        if (strBody.at(7) == 1) running[stream] = {.datagrams = MakeAddress(nAddress, nPort)};
        return;
    }
    // Only the start of a combined view tells itself apart.
    if (request.Get8(24) != 0) running[{nCombined, 0}] = {request.m_nLink};
    // Body byte i is the stream index of channel i. Its state is two bits in header bytes 8 to 23,
    // where 1 means run: channel 18 has 18 % 16 = 2 and 18 / 16 = 1, so bits 2 and 3 of byte 10.
    for (size_t i = 0; i < strBody.size(); ++i) {
        const Stream stream{static_cast<int>(i), strBody[i]};
        if ((request.Get8(8 + i % 16) >> (2 * (i / 16)) & 3) != 1) {
            running.erase(stream);
        } else if (request.Get8(26) == 2) {
            // Index 1 goes to the second group, others to the first. With a first port of 9000,
            // channel 2 gets 9002.
            running[stream] = {.datagrams = MakeAddress(nGroups[stream.nIndex == 1], nFirstPort + stream.nChannel)};
        } else {
            running[stream] = {FindLink(request, stream.nChannel)};
        }
    }
}

CFrames CLiveCameras::State::OnF6Call(const CDeviceRequest& call) {
    std::lock_guard lock(mutex);
    changed.notify_all();
    if (call.m_strName == "devVideoInput.setup") {
        const CJsonView params = call.GetJson()["params"];
        const int nChannel = params["channel"].Or(-1);
        // A scene is filed under the channel count, but its route keeps the channel of the setup
        // for the uri. On 4 channels, a scene set up with channel 0 and stream type 0 is sent as
        // {4, 0} and carries 1.1.0.V.0@device.
        const Stream stream{params["sceneMode"].Or(0) != 0 ? nCombined : nChannel, params["streamType"].Or(-1)};
        const int nSession = ++nLastSession;
        sessions[nSession] = {stream, {FindLink(call, stream.nChannel), {}, nSession, nChannel}};
        return F6Reply(R"({"result":true,"params":{"sessionId":)" + std::to_string(nSession) + "}}")(call);
    }
    const auto it = sessions.find(call.GetJson()["sessionId"].Or(0));
    if (it == sessions.end()) throw std::runtime_error("a session that isn't there");
    if (call.m_strName == "devVideoInput.play") {
        running[it->second.first] = it->second.second;
    } else if (call.m_strName == "devVideoInput.stop") {
        // Goes by session, not by stream: when session 42 has played the same stream after 41, a
        // stop of 41 leaves 42's route alone.
        std::erase_if(running, [&](const auto& entry) { return entry.second.nF6Session == it->first; });
    } else {
        sessions.erase(it);
    }
    return F6Reply(R"({"result":true})")(call);
}

CFrames CLiveCameras::State::MakePiece(const Stream& stream, const Route& route, std::string strPiece) const {
    if (route.nF6Session != 0) {
        return F6Message(R"({"method":"devVideoInput.videoData","params":{"uri":"1.1.)" +
                             std::to_string(route.nF6Channel) + R"(.V.0@device","session":)" +
                             std::to_string(route.nF6Session) + "}}",
                         strPiece);
    }
    CDeviceFrame frame(0xBC, std::move(strPiece));
    return frame.Set8(8, static_cast<uint8_t>(stream.nChannel)).Set8(24, kStreamTypes[stream.nIndex]);
}

CLiveCameras::CLiveCameras(CSimulatedDevice& device) : m_pState(std::make_shared<State>(device)) {
    // The handlers share ownership of the state, so it lives on for as long as the device keeps
    // them. The state only refers to the device.
    device.On(0x11, [pState = m_pState](const CDeviceRequest& request) {
        pState->OnLiveRequest(request);
        return CFrames();
    });
    device.On([](const CDeviceRequest& call) { return call.m_strName.starts_with("devVideoInput."); },
              [pState = m_pState](const CDeviceRequest& call) { return pState->OnF6Call(call); });
}

CLiveCameras::~CLiveCameras() = default;

void CLiveCameras::DialFor(uint16_t nServerPort) {
    std::lock_guard lock(m_pState->mutex);
    m_pState->nServerPort = nServerPort;
}

void CLiveCameras::OfferDatagrams(const char* szMainGroup, const char* szSubGroup, uint16_t nFirstPort) {
    std::string strNetwork(164, '\0');
    CFieldWriter network(strNetwork.data(), strNetwork.size());
    network.U32At(24, htonl(INADDR_LOOPBACK));
    network.U16At(72, nFirstPort);
    network.U32At(76, inet_addr(szMainGroup));
    network.U16At(80, nFirstPort);
    network.U32At(112, inet_addr(szSubGroup));
    network.U16At(110, nFirstPort);
    CSimulatedDevice& device = m_pState->device;
    device.SetConfig(2, strNetwork);
    device.On(0xD2, [&device](const CDeviceRequest& login) {
        CFrames answer = device.AnswerItself(login);
        // Only an accepted login is changed; refusals and challenges have 1 in byte 8.
        if (answer.at(0).Get8(8) == 0) answer[0].Set8(14, 1);  // further streams have groups of their own
        return answer;
    });
    std::lock_guard lock(m_pState->mutex);
    m_pState->nGroups[0] = inet_addr(szMainGroup);
    m_pState->nGroups[1] = inet_addr(szSubGroup);
    m_pState->nFirstPort = nFirstPort;
}

void CLiveCameras::Send(const Stream& stream, std::span<const uint8_t> bytes, size_t nPieceSize) {
    State& state = *m_pState;
    Route route;
    // Copies the route under the mutex. The pieces then go out without it, so a stop halfway
    // doesn't hold back the rest.
    const auto isRunning = [&] { return state.running.contains(stream) && (route = state.running[stream], true); };
    if (!state.Await(isRunning)) throw std::runtime_error("the stream doesn't run");
    // The piece size must not be 0, or the offset would never advance.
    for (size_t nOffset = 0; nOffset < bytes.size(); nOffset += nPieceSize) {
        const auto piece = bytes.subspan(nOffset, std::min(nPieceSize, bytes.size() - nOffset));
        const CFrames frames = state.MakePiece(stream, route, {piece.begin(), piece.end()});
        if (!route.datagrams) {
            state.device.PushTo(route.nLink, frames);
            continue;
        }
        const std::string strDatagram = std::string(8, '\0') + frames.Encode();
        sendto(state.nSocket, strDatagram.data(), strDatagram.size(), 0,
               reinterpret_cast<const sockaddr*>(&*route.datagrams), sizeof(sockaddr_in));
    }
}

bool CLiveCameras::AwaitStreams(size_t nStreams) const {
    // Exactly so many, not at least: a count that is passed quickly can be missed.
    return m_pState->Await([&] { return m_pState->running.size() == nStreams; });
}

bool CLiveCameras::AwaitSessions(size_t nSessions) const {
    return m_pState->Await([&] { return m_pState->sessions.size() == nSessions; });
}

CFrames CLiveCameras::MakeSnapshot(uint8_t nChannel, uint16_t nSerial, std::string_view strPicture, size_t nPieceSize) {
    CDeviceFrame frame(0xBC);
    frame.Set8(8, nChannel).Set8(24, 10).Set16(25, nSerial).Set8(28, 10);
    CFrames frames;
    // An empty body marks the end, so 2500 bytes in pieces of 1000 make four frames, and an empty
    // picture makes one.
    for (size_t nOffset = 0; nOffset < strPicture.size(); nOffset += nPieceSize)
        frames.push_back(frame.SetBody(std::string(strPicture.substr(nOffset, nPieceSize))));
    frames.push_back(frame.SetBody(""));
    return frames;
}
