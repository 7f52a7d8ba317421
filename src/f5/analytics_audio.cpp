/*
 * Describes two audio messages, one for each direction: the list of prompts has a table for the
 * reply only, the manual operation a table for the body only.
 */
#include "f5/analytics_audio.h"

static_assert(sizeof(ATM_AUDIOMANUAL_INFO) == 12);

namespace {

JSON_TABLE(Prompt, AUDIO_UPLOAD_INFO) = {
    FIELD(atmAlarmType),
    FIELD(channel),
};

JSON_TABLE(Prompts, AUDIO_UPLOAD_INFO_CFG) = {
    FIELD(nCount).AtMost(40),
    LIST(pAudioInfo, nCount).Of<Prompt>(),
};

JSON_TABLE(AudioManual, ATM_AUDIOMANUAL_INFO) = {
    FIELD(nOperate),
    FIELD(nAudioNO),
    FIELD(nInterval),
};

}  // namespace

CJosnAudioUploadInfo::CJosnAudioUploadInfo() : CF5Setting("AUDIO_UPLOAD_INFO", {.reply = kTable<Prompts>}) {}
CJosnUserAudioOperate::CJosnUserAudioOperate() : CF5Setting("ATM_AUDIOMANUAL", {.body = kTable<AudioManual>}) {}
