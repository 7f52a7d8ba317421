// Starting and stopping the stream of a recording.
//
// These requests belong to an operation handle, not to a login: they go out through the handle's module, to which the
// device's data then comes. Each waits as long as the network parameters say, and returns 0 or the reason of its
// failure.
#pragma once

#include <cstdint>
#include <functional>

#include "message/protocol_message.h"
#include "qvnet/record_file.h"

// Sends a request in the name of a module and gives the answer: its DealApiRequest, with the wait.
using RequestGateway = std::function<CoreFrame::CPduRef(const CoreFrame::CPduRef& request)>;

struct CRecordStart {
    bool bByTime = false;                       // the device is told the record's end, too
    const PlaybackOptions* pOptions = nullptr;  // go to a device without F6 when they have an offset
    int32_t nStreamType = 0;
    bool bF6 = false;
};

// The record carries the slot. An F6 device gives the stream an id, by which all later calls name it.
uint32_t PlaybackRequest(const RequestGateway& gateway, const RecordFileInfo& record, const CRecordStart& start,
                         int32_t* pnStreamId = nullptr);
uint32_t DownloadRecordRequest(const RequestGateway& gateway, const RecordFileInfo& record, const CRecordStart& start,
                               int32_t* pnStreamId = nullptr);

// Ends either, on a device without F6.
uint32_t StopPlaybackRequest(const RequestGateway& gateway, const RecordFileInfo& record);
