// F6 calls: JSON texts with binary data behind them, in as many frames as they need.
#include <algorithm>
#include <iterator>
#include <map>

#include "device/connection/device_comm_mdl.h"
#include "runtime/diagnostics.h"
#include "runtime/log_writer.h"
#include "runtime/text_bytes.h"

using AX_OS::CRefPtr;
using CoreFrame::CPduRef;

namespace {

constexpr size_t kPieceSize = 32000;
constexpr size_t kMaxPieces = 256;  // their number is a byte

CPendingRequests::Key KeyOf(uint32_t nRequestId) {
    return {CF6Protocol::kCommand, nRequestId};
}

// Whether a call asks for events of this kind. Some devices answer it with the first one.
bool Subscribes(const CPduRef& request, uint32_t nEvent) {
    const auto call = request.Cast<CInterPdu>();
    if (!call) return false;
    const uint32_t nCall = call->GetInnerId();
    if (nEvent == kInterF6SensorNotify) return call->GetMethod() == "sensor.attach";
    return nCall == kInterF6AlarmSubscribe || nCall == kInterF6AlarmVideoDownload || nCall == kInterF6AlarmPicDownload;
}

CRefPtr<CInterPdu> MakeRefusal() {
    constexpr std::string_view kText = R"({"error":null,"result":false})";
    return CInterPdu::createF6PDU(TextAsBytes(kText), kText.size(), 0, true);
}

}  // namespace

void CDeviceCommMdl::SendF6Request(const CRefPtr<CInterPdu>& message) {
    m_pending.Add(KeyOf(message->m_nF6Id), message);
}

void CDeviceCommMdl::RefuseF6Request(const CRefPtr<CInterPdu>& message) {
    PostPdu(MakeRefusal(), message);
}

// Sends the first piece now and the others with a pause before each, which only delays the calls to this device.
bool CDeviceCommMdl::SendF6Pieces(const CRefPtr<CInterPdu>& message) {
    const uint32_t nSessionId = GetDeviceInfo().nSessionId;
    message->SetSession(nSessionId);
    const std::string strText = message->GetJsonText();
    const auto tail = message->GetTailData();
    std::vector<uint8_t> body(strText.begin(), strText.end());
    body.insert(body.end(), tail.begin(), tail.end());
    if (body.size() > kMaxPieces * kPieceSize) {
        RefuseF6Request(message);
        return false;
    }

    std::deque<Frame> frames;
    for (size_t nOffset = 0; nOffset < body.size(); nOffset += kPieceSize) {
        const auto piece = std::span(body).subspan(nOffset, std::min(kPieceSize, body.size() - nOffset));
        const auto frame = CF6Protocol::Create(0, 0, piece.size());
        frame->m_nRequestId = message->m_nF6Id;
        frame->m_nPiece = static_cast<uint8_t>(frames.size());
        frame->m_nJsonLength = static_cast<uint32_t>(strText.size());
        frame->m_nTailLength = static_cast<uint32_t>(tail.size());
        frame->m_nSessionId = nSessionId;
        frame->WriteBytes(0, piece);
        frames.push_back(frame->Encode());
    }

    std::unique_lock lock(m_f6Mutex);
    const bool bNow = m_f6Pieces.empty();
    m_f6Pieces.insert(m_f6Pieces.end(), std::next(frames.begin(), bNow ? 1 : 0), frames.end());
    lock.unlock();
    if (!bNow) return true;
    const bool bSent = SendToMainLink(*message, frames.front()) > 0;
    if (!bSent) {
        lock.lock();
        std::erase_if(m_f6Pieces, [&frames](const Frame& piece) {
            return std::find(frames.begin(), frames.end(), piece) != frames.end();
        });
        lock.unlock();
    }
    // Also after a failure: the pieces of other calls may stand in line by now.
    if (frames.size() > 1) m_pieceWork->UpdateEvent(CDeviceWork::kFirstEvent, 0);
    return bSent;
}

// A requested event begins a series: its first turn comes after the first pause.
int32_t CDeviceCommMdl::OnPieceWork(EEventKind eKind) {
    constexpr int32_t kPieceMs = 5;
    return eKind == kDueEvent && !SendNextF6Piece() ? kWhenRequested : kPieceMs;
}

// False when that was the last one.
bool CDeviceCommMdl::SendNextF6Piece() {
    std::unique_lock lock(m_f6Mutex);
    if (m_f6Pieces.empty()) return false;
    const Frame frame = std::move(m_f6Pieces.front());
    m_f6Pieces.pop_front();
    const bool bMore = !m_f6Pieces.empty();
    lock.unlock();
    if (const Link link = GetLink(kMainLink)) link->Send(0, frame);
    return bMore;
}

// --- Answers and notifications

void CDeviceCommMdl::OnF6ProtocolAck(const Answer& answer) {
    const auto piece = answer.Cast<CF6ProtocolAck>();
    if (!piece) return;
    std::span<const uint8_t> body = piece->GetExtBuffer();
    std::vector<uint8_t> joined;
    if (body.size() < uint64_t{piece->m_nJsonLength} + piece->m_nTailLength) {
        if (!CheckF6AckSeq(piece, joined)) return;
        body = joined;
    }
    const auto message = CInterPdu::createF6PDU(body, piece->m_nJsonLength, piece->m_nTailLength, true);
    if (!message) {
        WriteLog("CInterPdu::createF6PDU FAIL, jsonLen = %u", piece->m_nJsonLength);
    } else if (message->GetPduKind() == kInterResponse || message->GetPduKind() == kInterNotify) {
        OnF6Message(*piece, message);
    }
}

// Joins the pieces of a message. False while some are missing, and when they don't fit together.
bool CDeviceCommMdl::CheckF6AckSeq(const CRefPtr<CF6ProtocolAck>& piece, std::vector<uint8_t>& joined) {
    const uint64_t nTotal = uint64_t{piece->m_nJsonLength} + piece->m_nTailLength;
    const auto pieces = m_fragments.Add({piece->GetCommand(), piece->m_nRequestId, nTotal}, piece, {.nBytes = nTotal});
    std::map<uint8_t, CRefPtr<CDvripPDU>> inOrder;
    for (const auto& part : pieces) {
        if (inOrder.try_emplace(part.Cast<CF6ProtocolAck>()->m_nPiece, part).second) continue;
        DebugLine("[qvnetsdk] CF6ProtocolAck seq error!\n");
        return false;
    }
    for (const auto& [nPiece, part] : inOrder) {
        const auto bytes = part->GetExtBuffer();
        joined.insert(joined.end(), bytes.begin(), bytes.end());
    }
    return !pieces.empty();
}

// A notification may answer a call as well.
void CDeviceCommMdl::OnF6Message(const CF6ProtocolAck& frame, const CRefPtr<CInterPdu>& message) {
    const CPendingRequests::Key key = KeyOf(frame.m_nRequestId);
    const uint32_t nInnerId = message->GetInnerId();
    // But not the data of a stream, nor an event for the application: their numbers may be the device's own.
    const bool bData =
        nInnerId == kInterF6RealVideo || nInnerId == kInterF6PlaybackData || nInnerId == kInterF6CommData;
    const bool bEvent = frame.m_nStatus == 0 && message.Cast<CInterRecordPdu>();
    const bool bAnswer = !bData && (!bEvent || Subscribes(m_pending.Peek(key), nInnerId));
    const CPduRef call = bAnswer ? m_pending.Take(key) : nullptr;
    if (Offer(&CDeviceFeature::OnF6Message, frame, message, call)) return;
    if (call) PostPdu(message, call);
    if (message->GetPduKind() == kInterNotify && frame.m_nStatus == 0) PostToApi(message);
}
