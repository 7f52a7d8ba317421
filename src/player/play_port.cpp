#include "player/play_port.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "player/images.h"

using namespace std::chrono_literals;

namespace {

constexpr int32_t kMaxDoublings = 3;
// A port that has fallen further behind saves the time of drawing, but never leaves its window still for longer.
constexpr size_t kMaxDrawnSurplus = 25;
constexpr auto kLongestUndrawn = 200ms;
// Sound goes along with the pictures around it. After so much without a picture it sets the pace itself, and is given
// to the device a little before its time.
constexpr auto kLongestSoundBetweenPictures = 2s;
constexpr auto kSoundLead = 200ms;
constexpr auto kRefillInterval = 20ms;

StreamTime AtSpeed(StreamTime time, int32_t nDoublings) {
    return nDoublings >= 0 ? time / (1 << nDoublings) : time * (1 << -nDoublings);
}

std::string GetDisplayName() {
    const char* const szDisplay = std::getenv("DISPLAY");
    return szDisplay ? szDisplay : "";
}

}  // namespace

CPlayPort::CPlayPort(const PlayerHost& host, void* hWindow, PlayCallbacks callbacks)
    : CPlayerTask(host), m_hWindow(hWindow), m_strDisplay(GetDisplayName()), m_callbacks(std::move(callbacks)) {}

// --- The controls

CPlayPort::Wanted CPlayPort::GetWanted() const {
    std::lock_guard lock(m_mutex);
    return m_wanted;
}

template <class Edit>
void CPlayPort::Want(Edit edit) {
    std::lock_guard lock(m_mutex);
    edit(m_wanted);
    Wake();
}

void CPlayPort::Play() {
    Want([](Wanted& wanted) {
        if (std::exchange(wanted.nSpeed, 0) != 0) wanted.bNewPace = true;
    });
    Pause(false);
}

void CPlayPort::Pause(bool bPause) {
    Want([&](Wanted& wanted) {
        if (std::exchange(wanted.bPaused, bPause) != bPause) wanted.bNewPace = true;
        if (!bPause) wanted.nSteps = 0;
    });
}

bool CPlayPort::ChangeSpeed(int32_t nDoublings) {
    bool bPossible = false;
    Want([&](Wanted& wanted) {
        bPossible = std::abs(wanted.nSpeed + nDoublings) <= kMaxDoublings;
        if (!bPossible) return;
        wanted.nSpeed += nDoublings;
        wanted.bNewPace = true;
    });
    return bPossible;
}

bool CPlayPort::StepForward() {
    Want([](Wanted& wanted) {
        wanted.bPaused = wanted.bNewPace = true;
        ++wanted.nSteps;
    });
    return true;
}

void CPlayPort::AwaitShown(std::unique_lock<std::mutex>& lock) {
    m_arrived.wait_for(lock, kPatience, [this] { return IsStopping() || (m_wanted.nSteps == 0 && !m_wanted.target); });
}

uint32_t CPlayPort::GetPlayedSeconds() const {
    std::lock_guard lock(m_mutex);
    return m_position ? static_cast<uint32_t>(m_position->time / 1s) : 0;
}

std::optional<ShownPicture> CPlayPort::GetShownPicture() const {
    std::lock_guard lock(m_mutex);
    if (!m_shown.pImage) return std::nullopt;
    return ShownPicture{m_shown.pImage->width, m_shown.pImage->height, m_shown.stamp.nPackedTime};
}

bool CPlayPort::SaveSnapshot(const std::string& strPath) const {
    std::unique_lock lock(m_mutex);
    const auto pImage = m_shown.pImage;
    lock.unlock();
    return pImage && SaveImage(*pImage, strPath);
}

// Only a change draws again: a draw callback that sets the same each time would otherwise never come to rest.
void CPlayPort::SetAdjustment(const PictureAdjustment& adjustment) {
    Want([&](Wanted& wanted) {
        if (std::exchange(wanted.adjustment, adjustment) != adjustment) wanted.bRedraw = true;
    });
}

bool CPlayPort::SetRegion(const PictureRegion& region) {
    const bool bArea =
        region.nLeft >= 0 && region.nTop >= 0 && region.nLeft < region.nRight && region.nTop < region.nBottom;
    if (!bArea && region != PictureRegion()) return false;
    Want([&](Wanted& wanted) {
        if (std::exchange(wanted.region, region) != region) wanted.bRedraw = true;
    });
    return true;
}

bool CPlayPort::SkipBPictures(int32_t nInRow) {
    if (nInRow < 0) return false;
    Want([&](Wanted& wanted) { wanted.nSkippedBPictures = nInRow; });
    return true;
}

bool CPlayPort::OpenSound() {
    auto pSpeaker = std::make_shared<CSpeaker>();
    if (!pSpeaker->Open()) return false;
    Want([&](Wanted& wanted) { wanted.pSpeaker.swap(pSpeaker); });
    return true;
}

void CPlayPort::CloseSound() {
    std::shared_ptr<CSpeaker> pSpeaker;  // closed outside the lock
    Want([&](Wanted& wanted) { wanted.pSpeaker.swap(pSpeaker); });
}

void CPlayPort::SetVolume(uint32_t nVolume) {
    Want([&](Wanted& wanted) { wanted.nVolume = std::min(nVolume, kMaxVolume); });
}

// --- The thread

void CPlayPort::Run() {
    m_window.emplace(m_host, m_strDisplay, m_hWindow);
    while (!IsStopping()) {
        Wanted wanted = TakeWanted();
        Clock::time_point next = Advance(wanted);
        if (m_window->TakeEvents() || wanted.bRedraw) {
            Draw(wanted);
            next = kAtOnce;  // more events may have been read meanwhile
        }
        if (wanted.pSpeaker && wanted.pSpeaker->Refill()) next = std::min(next, Clock::now() + kRefillInterval);
        wanted.pSpeaker.reset();
        Sleep(next, m_window->GetDescriptor());
    }
}

void CPlayPort::Release() {
    m_window.reset();
    CloseSound();
    m_callbacks = {};
    std::lock_guard lock(m_mutex);
    m_arrived.notify_all();
}

// Also does what a restart and a new pace ask for.
CPlayPort::Wanted CPlayPort::TakeWanted() {
    std::unique_lock lock(m_mutex);
    const Wanted wanted = m_wanted;
    m_wanted.bNewPace = m_wanted.bRedraw = m_wanted.bRestart = false;
    lock.unlock();

    if (wanted.bRestart) {
        m_decoded.clear();
        m_pictureDecoder.Forget();
        m_soundDecoder.Forget();
        m_lastDue.reset();
        Restart(wanted.target, m_pictureDecoder.MayReorder());
    }
    if (wanted.bRestart || wanted.bNewPace) {
        if (m_lastDue) m_lastDue = Clock::now();
        m_soundEnd = {};
        if (wanted.pSpeaker) wanted.pSpeaker->Silence();
    }
    return wanted;
}

// Deals with one picture or one packet. Returns when there is more to do.
CPlayerTask::Clock::time_point CPlayPort::Advance(const Wanted& wanted) {
    if (wanted.bPaused && wanted.nSteps == 0 && !wanted.target) return kNever;
    if (!m_decoded.empty()) return Present(wanted);
    if (const Clock::time_point now = Clock::now(); now < m_soundEnd - kSoundLead) {
        if (!IsBehind()) return m_soundEnd - kSoundLead;
        m_soundEnd = now + kSoundLead;  // what is played out of turn takes no time
    }

    const std::optional<PlayPacket> packet = TakePacket();
    if (!packet) return kNever;
    switch (packet->eKind) {
        case PlayPacket::kPicture:
            m_soundSincePicture = {};
            m_soundEnd = {};
            m_pictureDecoder.Decode(*packet, m_decoded);
            break;
        case PlayPacket::kSound:
            PlaySound(*packet, wanted);
            break;
        case PlayPacket::kEnd:
            m_pictureDecoder.Finish(m_decoded);
            break;
    }
    return kAtOnce;
}

// Gives the oldest decoded picture its turn, or returns when that is.
CPlayerTask::Clock::time_point CPlayPort::Present(const Wanted& wanted) {
    const PlayPicture picture = m_decoded.front();
    const bool bPlaying = !wanted.bPaused && !wanted.target;
    const size_t nSurplus = bPlaying ? GetSurplus(m_decoded.size()) : 0;
    const Clock::time_point now = Clock::now();
    const bool bPaced = bPlaying && m_lastDue && nSurplus == 0;
    const Clock::time_point due = bPaced ? *m_lastDue + AtSpeed(picture.stamp.time - m_lastTime, wanted.nSpeed) : now;
    if (now < due) return due;

    m_decoded.pop_front();
    if (wanted.target && wanted.target->IsAfter(picture.stamp)) return kAtOnce;
    m_lastDue = now - due > GetTolerance() ? now : due;
    m_lastTime = picture.stamp.time;
    m_nBPicturesInRow = picture.bBPicture ? m_nBPicturesInRow + 1 : 0;
    const bool bSkipped = bPlaying && picture.bBPicture && m_nBPicturesInRow <= wanted.nSkippedBPictures;
    if (Arrive(bSkipped ? PlayPicture{picture.stamp} : picture)) {
        HandOver(picture);
        if (nSurplus <= kMaxDrawnSurplus || now - m_lastDrawn >= kLongestUndrawn) Draw(wanted);
    }
    EndTurn(wanted);
    return kAtOnce;
}

// Moves the position. True when there is an image to show.
bool CPlayPort::Arrive(const PlayPicture& picture) {
    std::lock_guard lock(m_mutex);
    if (m_wanted.bRestart) return false;
    m_position = picture.stamp;
    if (picture.pImage) m_shown = picture;
    return picture.pImage != nullptr;
}

// The jump or the step that was wanted is done, unless another jump has been asked for meanwhile.
void CPlayPort::EndTurn(const Wanted& wanted) {
    std::lock_guard lock(m_mutex);
    if (m_wanted.bRestart) return;
    if (wanted.target) {
        m_wanted.target.reset();
    } else if (wanted.nSteps > 0 && m_wanted.nSteps > 0) {
        --m_wanted.nSteps;
    }
    m_arrived.notify_all();
}

void CPlayPort::HandOver(const PlayPicture& picture) {
    if (!m_callbacks.onPicture || (m_callbacks.wantsPictures && !m_callbacks.wantsPictures())) return;
    PackImage(*picture.pImage, m_packed);
    Tell(&PlayCallbacks::onPicture, DecodedPicture{m_packed, picture.pImage->width, picture.pImage->height,
                                                   static_cast<uint32_t>(picture.stamp.time / 1ms)});
}

void CPlayPort::Draw(const Wanted& wanted) {
    std::shared_ptr<const AVFrame> pImage = m_shown.pImage;  // which only this thread changes
    if (!pImage || !*m_window || IsStopping()) return;
    if (wanted.region != PictureRegion() || wanted.adjustment != PictureAdjustment()) {
        pImage = CutAndAdjust(*pImage, wanted.region, wanted.adjustment);
    }
    std::function<void(void*)> onDraw;
    if (m_callbacks.onDraw) onDraw = [this](void* pContext) { Tell(&PlayCallbacks::onDraw, pContext); };
    if (pImage) m_window->Draw(*pImage, onDraw);
    m_lastDrawn = Clock::now();
}

void CPlayPort::PlaySound(const PlayPacket& packet, const Wanted& wanted) {
    if (packet.stamp && !(wanted.target && wanted.target->IsAfter(*packet.stamp))) {
        Arrive({*packet.stamp});
        EndTurn(wanted);
    }
    if (wanted.target) return;
    SoundBlock block = m_soundDecoder.Decode(packet.format, *packet.pData);
    if (block.samples.empty()) return;

    // The packet may have come after this turn had begun: what was set before it counts.
    const Wanted sound = GetWanted();
    if (sound.pSpeaker && !wanted.bPaused && wanted.nSpeed == 0) {
        sound.pSpeaker->Play(block.samples, block.nSampleRate, sound.nVolume, IsLive());
    }
    const StreamTime length = StreamTime(1s) * std::ssize(block.samples) / block.nSampleRate;
    m_soundSincePicture += length;
    if (m_soundSincePicture > kLongestSoundBetweenPictures && !wanted.bPaused) {
        m_soundEnd = std::max(m_soundEnd, Clock::now()) + AtSpeed(length, wanted.nSpeed);
    }
    const std::span bytes(reinterpret_cast<uint8_t*>(block.samples.data()), block.samples.size() * sizeof(int16_t));
    Tell(&PlayCallbacks::onSound, DecodedSound{bytes, block.nSampleRate});
}
