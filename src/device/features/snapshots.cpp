#include "device/features/snapshots.h"

#include "protocol/media_messages.h"

bool CSnapshots::OnRequest(const Request& request) {
    const auto snapshot = request.Cast<CRealPlay>();
    if (!snapshot || snapshot->m_nMode != CRealPlay::kSnapshot) return false;
    m_connection.SendToConnection(request, kConfirm);
    return true;
}

bool CSnapshots::OnFrame(const Answer& frame, uint32_t) {
    constexpr CFragmentJoiner::Goal kNotYet{.nPieces = SIZE_MAX};
    constexpr CFragmentJoiner::Goal kAnyBefore{.nPieces = 2};
    if (frame->GetCommand() != CRealMedia::kCommand) return false;
    const auto piece = frame.Cast<CRealMedia>();
    if (!piece || piece->m_nStreamType != CRealMedia::kSnapshot) return false;
    const CFragmentJoiner::Key key{CRealMedia::kCommand, piece->m_nChannel, piece->m_nFragmentId};
    const bool bLast = piece->GetExtBuffer().empty();
    PostPicture(*piece, m_connection.GetFragments().Add(key, frame, bLast ? kAnyBefore : kNotYet));
    return true;
}

void CSnapshots::PostPicture(const CRealMedia& last, const std::vector<CFragmentJoiner::Piece>& pieces) {
    size_t nBytes = 0;
    for (const auto& piece : pieces)
        nBytes += piece->GetExtBuffer().size();
    if (nBytes == 0) return;

    const auto picture = CRealMedia::Create(0, 0, nBytes);
    picture->m_nStreamType = CRealMedia::kSnapshot;
    picture->m_nFragmentId = last.m_nFragmentId;
    picture->m_nByte28 = last.m_nByte28;
    for (const auto& piece : pieces)
        picture->WriteBytes(picture->GetExtBuffer().size(), piece->GetExtBuffer());
    HandToEndpoint(picture);
}
