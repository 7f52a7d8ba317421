#include "f5/channel_talk_list.h"

static_assert(sizeof(QVNET_TALK_TYPE) == 76);
static_assert(sizeof(QVNET_CHANNEL_TALK_LIST) == 4932);

namespace {

JSON_TABLE(TalkFormat, QVNET_TALK_TYPE) = {
    FIELD(encodeType),
    FIELD(nAudioBit),
    FIELD(dwSampleRate),
};

JSON_TABLE(TalkFormats, QVNET_CHANNEL_TALK_LIST) = {
    FIELD(nSupportNum),
    LIST(type, nSupportNum).Of<TalkFormat>(),
};

}  // namespace

CJsonChannelTalkList::CJsonChannelTalkList() : CF5Setting("CHANNEL_TALK_LIST", {.reply = kTable<TalkFormats>}) {}
