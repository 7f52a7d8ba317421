#include "qvnet/live_view.h"

#include <string_view>

#include "api/f6/common_f6_api_server.h"
#include "api/handle_guard.h"
#include "api/media/media_api_server.h"
#include "device/connection/device_comm_mdl.h"
#include "device/endpoint/sdk_device_info.h"
#include "device/requests/request.h"
#include "media/render/player_access.h"
#include "media/sessions/live_view_mdl.h"
#include "protocol/media_messages.h"
#include "qvnet/login.h"
#include "runtime/log_writer.h"

namespace {

// --- Play types

struct CViewPlan {
    int32_t nChannel = 0;  // the device's channel count for a combined view
    int32_t nStream = 0;
    LiveViewParam view{};
};

int32_t GetGroupSize(int32_t nPlayType) {
    constexpr std::pair<PlayType, int32_t> kGroups[] = {
        {QVNET_PLAY_MULTI_1, 1},   {QVNET_PLAY_MULTI_4, 4}, {QVNET_PLAY_MULTI_8, 8},   {QVNET_PLAY_MULTI_9, 9},
        {QVNET_PLAY_MULTI_16, 16}, {QVNET_PLAY_MULTI_6, 6}, {QVNET_PLAY_MULTI_12, 12}, {QVNET_PLAY_MULTI_32, 32},
    };
    for (const auto& [eType, nPictures] : kGroups) {
        if (eType == nPlayType) return nPictures;
    }
    return nPlayType >= QVNET_PLAY_SCREEN ? 4 : 0;
}

// The smallest grid that shows so many channels.
int32_t GetGridSize(int32_t nChannels) {
    for (const int32_t nPictures : {4, 9, 16, 32}) {
        if (nChannels > 1 && nChannels <= nPictures) return nPictures;
    }
    return nChannels;
}

// False for a play type that doesn't exist, or a channel that it doesn't take.
bool MapPlayType(int32_t nPlayType, int32_t nChannel, int32_t nCount, CViewPlan& plan) {
    plan.nChannel = nCount;
    if (nPlayType == QVNET_PLAY_MULTI) plan.view.nPictureCount = static_cast<uint8_t>(GetGridSize(nCount));
    if (nPlayType == QVNET_PLAY_MULTI || nPlayType == QVNET_PLAY_COMBINED) return true;
    if (const int32_t nPictures = GetGroupSize(nPlayType)) {
        plan.view.nPictureCount = static_cast<uint8_t>(nPictures);
        plan.view.nPictureGroup = static_cast<uint8_t>(nChannel / nPictures);
        if (nPlayType >= QVNET_PLAY_SCREEN) plan.view.nScreen = nPlayType - QVNET_PLAY_SCREEN;
        return nChannel >= 0 && nChannel <= nCount;
    }
    if (nPlayType < QVNET_PLAY_REAL || nPlayType > QVNET_PLAY_SUB_3) return false;
    plan.nChannel = nChannel;
    plan.nStream = std::max(nPlayType - QVNET_PLAY_MAIN, 0);
    return nChannel >= 0 && nChannel < nCount;
}

bool IsUsable(const CMediaAddress& address) {
    return !address.strAddress.empty() && address.strAddress != "0.0.0.0" && address.nPort != 0;
}

// Where the datagrams of a single channel come from. False when a UDP login has no such place.
bool FindMediaAddress(const CSDKDeviceInfo& device, CViewPlan& plan) {
    constexpr size_t kUdpAddress = 3;
    CMediaAddress address;
    if (device.GetTarget().nLoginType == QVNET_LOGIN_MULTICAST) {
        const bool bOwn = device.GetInfo(kInfoMediaAddresses) > 0 && (plan.nStream == 1 || plan.nStream == 2);
        if (bOwn) address = device.GetMediaAddress(static_cast<size_t>(plan.nStream));
        if (!IsUsable(address)) address = device.GetMediaAddress(0);
    } else if (device.GetTarget().nLoginType == QVNET_LOGIN_UDP) {
        address = device.GetMediaAddress(kUdpAddress);
        if (!IsUsable(address)) return false;
    }
    plan.view.strMediaAddress = address.strAddress;
    plan.view.nMediaPort = address.nPort;
    return true;
}

// --- Starting and stopping

int32_t OpenView(int32_t lLoginID, const CViewPlan& plan, void* hWindow) {
    const bool bF6 = CCommonF6ApiServer::IsSupportF6(lLoginID, kF6VideoInput);
    CHandleGuard<CLiveViewMdl> view(kLiveViewModule, lLoginID);
    if (!view) return 0;
    view->SetMediaParam([&](MediaParam& param) {
        param.nChannel = plan.nChannel;
        param.nStreamType = plan.nStream;
        param.bF6 = bF6;
        param.eRenderMode = hWindow ? kRenderLive : kRenderUnseen;
        param.hWindow = hWindow;
    });
    if (view->StartRealStream(plan.view) == 0) {
        view->StopRealStream();
        return 0;
    }
    if (hWindow) view->GetVideoRender();
    return view.Keep();
}

int32_t RealPlayEx(int32_t lLoginID, int32_t nChannel, void* hWindow, int32_t nPlayType) {
    WriteLog("CMediaApiServer::RealPlayEx: login handle %d, channel %d", lLoginID, nChannel);
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (!device) {
        WriteLog("CMediaApiServer::RealPlayEx: login handle %d, channel %d, NO SUCH DEVICE", lLoginID, nChannel);
        return ToResult(QVNET_ERROR_INVALID_HANDLE);
    }
    const auto nCount = static_cast<int32_t>(device->GetInfo(kInfoChannelCount));
    CViewPlan plan;
    if (!MapPlayType(nPlayType, nChannel, nCount, plan)) return ToResult(QVNET_ERROR_PARAMETER);
    if (plan.nChannel < nCount && !FindMediaAddress(*device, plan)) return 0;
    if (hWindow && !GetPlayer()) return ToResult(QVNET_ERROR_NOT_SUPPORTED);

    const int32_t lPlayHandle = OpenView(lLoginID, plan, hWindow);
    WriteLog("CMediaApiServer::RealPlayEx: login handle %d, channel %d, %s:%u, nPlayHandle = %d", lLoginID, nChannel,
             device->GetTarget().strAddress.c_str(), device->GetTarget().nPort, lPlayHandle);
    return lPlayHandle;
}

uint32_t StopRealPlay(int32_t lPlayHandle) {
    const auto view = FindModuleToStop<CLiveViewMdl>(kLiveViewModule, lPlayHandle);
    if (!view) return QVNET_ERROR_INVALID_HANDLE;
    view->StopRealStream();
    CSDKDataCenter::GetInstance().FreeHandle(kLiveViewModule, lPlayHandle);
    CMediaApiServer::GetInstance().ForgetSound(lPlayHandle);
    return kSuccess;
}

// --- While it runs

// The whole of a function that sets a callback. The change gives kSuccess or the reason why not.
template <class Change>
int32_t ChangeView(int32_t lPlayHandle, Change change) noexcept {
    return ApiCall([&] {
        if (lPlayHandle <= 0) return ToResult(QVNET_ERROR_PARAMETER);
        const auto view = FindHandleModule<CLiveViewMdl>(kLiveViewModule, lPlayHandle);
        return view ? ToResult(change(*view)) : 0;
    });
}

// A live view, a playback or a download.
AX_OS::CRefPtr<CMediaCommMdl> FindStreamModule(int32_t lPlayHandle) {
    const auto view = FindHandleModule<CMediaCommMdl>(kLiveViewModule, lPlayHandle);
    return view ? view : FindHandleModule<CMediaCommMdl>(kPlaybackModule, lPlayHandle);
}

uint32_t SaveRealData(int32_t lPlayHandle, const char* szPath) {
    constexpr std::string_view kMp4 = ".mp4";
    if (lPlayHandle < 1 || !szPath) return QVNET_ERROR_PARAMETER;
    const auto module = FindStreamModule(lPlayHandle);
    if (!module) return QVNET_ERROR_INVALID_HANDLE;
    const std::string_view strPath = szPath;
    const bool bMp4 = strPath.ends_with(kMp4) && strPath.find(kMp4) == strPath.size() - kMp4.size();
    return module->SaveRealData(szPath, bMp4) ? kSuccess : QVNET_ERROR_FILE;
}

uint32_t StopSaveRealData(int32_t lPlayHandle) {
    const auto module = FindStreamModule(lPlayHandle);
    if (!module) return QVNET_ERROR_INVALID_HANDLE;
    return module->StopSaveRealData() ? kSuccess : QVNET_ERROR_FILE;
}

uint32_t MakeKeyFrame(int32_t lLoginID, uint8_t nChannel, uint8_t nStream) {
    const auto request = CSetIFrame::Create();
    request->m_nChannel = nChannel;
    request->m_nStreamType = nStream;
    const uint32_t nWaitMs = CSDKDataCenterEx::GetInstance().GetNetworkParam().nKeyFrameWaitTime;
    return AskDevice<CSetIFrameAck>(lLoginID, request, nWaitMs, {}, [](const CSetIFrameAck&) { return kSuccess; });
}

uint32_t GetStatiscFlux(int32_t lLoginID, int32_t lPlayHandle) {
    constexpr uint32_t kUnknown = 0xFFFFFFFF;
    if (lPlayHandle > 0) {
        const auto module = FindStreamModule(lPlayHandle);
        return module ? module->GetFlux() : kUnknown;
    }
    if (lLoginID < 1) return static_cast<uint32_t>(ToResult(QVNET_ERROR_PARAMETER));
    const CSDKDataCenter& center = CSDKDataCenter::GetInstance();
    const auto connection = center.FindCommMdl(center.GetDeviceCommTag(lLoginID)).Cast<CDeviceCommMdl>();
    return connection ? connection->GetFlux() : kUnknown;
}

}  // namespace

int32_t QVNET_RealPlayEx(int32_t lLoginID, int32_t nChannel, void* hWindow, int32_t nPlayType) {
    return ApiCall([&] { return RealPlayEx(lLoginID, nChannel, hWindow, nPlayType); });
}
int32_t QVNET_RealPlay(int32_t lLoginID, int32_t nChannel, void* hWindow) {
    return QVNET_RealPlayEx(lLoginID, nChannel, hWindow, QVNET_PLAY_REAL);
}
int32_t QVNET_MultiPlay(int32_t lLoginID, void* hWindow) {
    return QVNET_RealPlayEx(lLoginID, 0, hWindow, QVNET_PLAY_MULTI);
}

int32_t QVNET_StopRealPlay(int32_t lPlayHandle) {
    return Report([&] { return StopRealPlay(lPlayHandle); });
}
int32_t QVNET_StopRealPlayEx(int32_t lPlayHandle) {
    return QVNET_StopRealPlay(lPlayHandle);
}
int32_t QVNET_StopMultiPlay(int32_t lPlayHandle) {
    return QVNET_StopRealPlay(lPlayHandle);
}

int32_t QVNET_SetRealDataCallBack(int32_t lPlayHandle, RealDataCallBack pCallBack, void* pUser) {
    return ChangeView(lPlayHandle, [&](CLiveViewMdl& view) {
        view.SetDataCallback(pCallBack, pUser);
        return kSuccess;
    });
}
int32_t QVNET_SetRealDataCallBackEx(int32_t lPlayHandle, RealDataCallBackEx pCallBack, void* pUser, uint32_t nFlags) {
    return ChangeView(lPlayHandle, [&](CLiveViewMdl& view) {
        const bool bDecoded = (nFlags & (QVNET_WANT_DECODED_VIDEO | QVNET_WANT_DECODED_AUDIO)) != 0;
        if (bDecoded && !GetPlayer()) return QVNET_ERROR_NOT_SUPPORTED;
        view.SetDataCallbackEx(pCallBack, pUser, nFlags == 0 ? QVNET_WANT_RAW : nFlags);
        return kSuccess;
    });
}

int32_t QVNET_SaveRealData(int32_t lPlayHandle, const char* szPath) {
    return Report([&] { return SaveRealData(lPlayHandle, szPath); });
}
int32_t QVNET_StopSaveRealData(int32_t lPlayHandle) {
    return Report([&] { return StopSaveRealData(lPlayHandle); });
}

int32_t QVNET_MakeKeyFrame(int32_t lLoginID, uint8_t nChannel, uint8_t nStream) {
    return Report([&] { return MakeKeyFrame(lLoginID, nChannel, nStream); });
}
uint32_t QVNET_GetStatiscFlux(int32_t lLoginID, int32_t lPlayHandle) {
    return ApiCall([&] { return GetStatiscFlux(lLoginID, lPlayHandle); });
}
