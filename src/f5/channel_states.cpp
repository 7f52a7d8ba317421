#include "f5/channel_states.h"

static_assert(sizeof(CHANNEL_RECORD_STATE_INFO) == 28);
static_assert(sizeof(CHANNEL_STREAM_STATE_CFG) == 16648);

namespace {

JSON_TABLE(RecordState, CHANNEL_RECORD_STATE_INFO) = {
    FIELD(nSize),
    FIELD(nChannelNum),
    FIELD(dwRecordStateMask),
};

JSON_TABLE(Stream, CHANNEL_STREAM_STATE_ENTRY) = {
    FIELD(nStreamState),
    FIELD(bModify),
};

JSON_TABLE(StreamState, CHANNEL_STREAM_STATE_CFG) = {
    FIELD(nSize).ReadOnly(),
    FIELD(nChannelNum),
    LIST(stream, nChannelNum).Of<Stream>(),
};

}  // namespace

CJsonChannelRecordState::CJsonChannelRecordState()
    : CF5Setting("CHANNEL_RECORD_STATE", {.reply = kTable<RecordState>}) {}
JsonChannelStreamState::JsonChannelStreamState() : CF5Setting("CHANNEL_STREAM_STATE", kTable<StreamState>, kShown) {}
