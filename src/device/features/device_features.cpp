#include "device/endpoint/api_comm_mdl.h"
#include "device/features/alarms.h"
#include "device/features/device_feature.h"
#include "device/features/file_transfers.h"
#include "device/features/live_views.h"
#include "device/features/playback_streams.h"
#include "device/features/ptz_moves.h"
#include "device/features/snapshots.h"
#include "device/features/talks.h"
#include "device/features/trans_channels.h"

void CDeviceFeature::HandToEndpoint(const CoreFrame::CPduRef& message) const {
    if (const auto endpoint = CApiCommMdl::Find(m_connection.GetDeviceInfo().nLoginId)) {
        endpoint->DealPdu(message);
    } else {
        message->SetDirect(true);
        m_connection.PostToApi(message);  // whatever else has asked for the login
    }
}

std::vector<std::unique_ptr<CDeviceFeature>> MakeDeviceFeatures(IDeviceConnection& connection) {
    std::vector<std::unique_ptr<CDeviceFeature>> features;
    features.push_back(std::make_unique<CLiveViews>(connection));  // first: most frames are its
    features.push_back(std::make_unique<CPlaybackStreams>(connection));
    features.push_back(std::make_unique<CSnapshots>(connection));
    features.push_back(std::make_unique<CTalks>(connection));
    features.push_back(std::make_unique<CPtzMoves>(connection));
    features.push_back(std::make_unique<CFileTransfers>(connection));
    features.push_back(std::make_unique<CAlarms>(connection));
    features.push_back(std::make_unique<CTransChannels>(connection));
    return features;
}
