// The audio prompts of a device that analyses what it sees.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/analytics_audio.h"

class CJosnAudioUploadInfo : public CF5Setting<AUDIO_UPLOAD_INFO_CFG> {
  public:
    CJosnAudioUploadInfo();
};

class CJosnUserAudioOperate : public CF5Setting<ATM_AUDIOMANUAL_INFO> {
  public:
    CJosnUserAudioOperate();
};
