// Gives a device the sound that it plays with an alarm: a WAV file, as frames of G.711 A-law. The device answers each.
#pragma once

#include <cstdint>
#include <mutex>
#include <span>

#include "media/jobs/file_job.h"
#include "media/jobs/wave_reader.h"
#include "runtime/threads.h"

// However it ends, the device gets the end block: it keeps its file open until then.
class CAudioUploadJob final : public CFileJob {
  public:
    static constexpr int32_t kChannels = 1024;

    // A channel below 0 is none.
    CAudioUploadJob(CFileCommMdl& module, FileParam param, int32_t nRuleType, int32_t nChannel);

    bool Start() override;

  private:
    enum EBlockKind : uint8_t { kFurtherBlock = 0, kFirstBlock = 1, kEndBlock = 2 };
    enum EOutcome { kTaken, kRefused, kUnanswered };

    int32_t Step() override;
    void OnStop() override;

    bool SendSamples(std::span<const uint8_t> samples);
    bool SendFrame(std::span<const uint8_t> frame);
    bool SendEnd();
    EOutcome SendAudioBlock(EBlockKind eKind, std::span<const uint8_t> frame);
    CoreFrame::CPduRef MakeDvripBlock(EBlockKind eKind, std::span<const uint8_t> frame) const;
    CoreFrame::CPduRef MakeF6Block(EBlockKind eKind, std::span<const uint8_t> frame) const;

    const int32_t m_nRuleType;
    const int32_t m_nChannel;
    CWaveReader m_wave;
    bool m_bF6 = false;              // the form of all blocks
    AX_OS::CEventObject m_finished;  // the last step is over

    std::mutex m_sendMutex;            // held from a block to its answer, so that none follows the end
    EBlockKind m_eNext = kFirstBlock;  // kEndBlock once that has been sent
};
