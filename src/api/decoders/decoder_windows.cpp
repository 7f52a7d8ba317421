#include "qvnet/decoder_windows.h"

#include <iterator>

#include "api/decoders/decoder_api_server.h"
#include "f6/decoder_windows.h"
#include "message/f6_results.h"

namespace {

using Server = CDecoderApiServer;

// The whole of an exported function that needs a screen, and perhaps more of its arguments.
template <class Work>
int32_t OnScreen(const char* szCompositeID, bool bArgumentsGood, Work work) noexcept {
    return ApiCall(
        [&]() -> int32_t { return szCompositeID && bArgumentsGood ? work() : ToResult(QVNET_ERROR_PARAMETER); });
}

const CWallRect* AsRect(const int32_t* pRect) {
    return reinterpret_cast<const CWallRect*>(pRect);
}

}  // namespace

// --- Windows

int32_t QVNET_NVD_OpenWindow(int32_t lLoginID, const char* szCompositeID, const int32_t* pRect, int32_t* pnWindow,
                             int32_t* pnZorder) {
    return OnScreen(szCompositeID, pRect && pnWindow && pnZorder, [&] {
        CF6JsonNVDOpenWnd message(szCompositeID);
        message.m_pInput = AsRect(pRect);
        COpenedWindow window{};
        const int32_t nDone = ReadF6(lLoginID, message, "decoderSplit.openWindow", &window, Server::kWaitMs);
        *pnWindow = window.nWindow;
        *pnZorder = window.nZorder;
        return nDone;
    });
}

int32_t QVNET_NVD_MoveWindow(int32_t lLoginID, const char* szCompositeID, int32_t nWindow, const int32_t* pRect) {
    return OnScreen(szCompositeID, nWindow >= 0, [&] {
        return Server::Write(lLoginID, CF6JsonNVDMoveWnd(szCompositeID, nWindow), "decoderSplit.setRect",
                             AsRect(pRect));
    });
}

int32_t QVNET_NVD_SetTopWindow(int32_t lLoginID, const char* szCompositeID, int32_t nWindow) {
    return OnScreen(szCompositeID, nWindow >= 0, [&] {
        return Server::Exec(lLoginID, CF6JsonNVDTopWnd(szCompositeID, nWindow), "decoderSplit.setTopWindow");
    });
}

int32_t QVNET_NVD_CloseWindow(int32_t lLoginID, const char* szCompositeID, int32_t nWindow) {
    return OnScreen(szCompositeID, nWindow >= 0, [&] {
        return Server::Exec(lLoginID, CF6JsonNVDCloseWnd(szCompositeID, nWindow), "decoderSplit.closeWindow");
    });
}

int32_t QVNET_NVD_GetWindowPlay(int32_t lLoginID, const char* szCompositeID, int32_t nWindow,
                                NVD_WINDOW_SOURCE_LIST* pSources) {
    return OnScreen(szCompositeID, nWindow >= 0, [&] {
        return ReadF6(lLoginID, CF6JsonNVDWndSrc(szCompositeID, nWindow), "decoderSplit.getSource", pSources,
                      Server::kWaitMs);
    });
}

int32_t QVNET_NVD_SetWindowPlay(int32_t lLoginID, const char* szCompositeID, int32_t nWindow,
                                NVD_WINDOW_SOURCE_LIST* pSources) {
    return OnScreen(szCompositeID, nWindow >= 0 && pSources, [&] {
        CF6JsonNVDWndSrc message(szCompositeID, nWindow);
        message.SetSources(*pSources);
        return Server::Exec(lLoginID, message, "decoderSplit.setSource");
    });
}

// --- Scenes, plans and tours

int32_t QVNET_NVD_GetScene(int32_t lLoginID, const char* szCompositeID, NVD_WALL_SCENE* pScene) {
    return OnScreen(szCompositeID, true, [&] {
        return ReadF6(lLoginID, CF6JsonNVDScene(szCompositeID), "decoderSplit.getScene", pScene, Server::kWaitMs);
    });
}

int32_t QVNET_NVD_SetScene(int32_t lLoginID, const char* szCompositeID, NVD_WALL_SCENE* pScene) {
    return OnScreen(szCompositeID, true, [&] {
        CF6JsonNVDScene message(szCompositeID);
        message.SetScene(pScene);
        const int32_t nDone = Server::Exec(lLoginID, message, "decoderSplit.setScene");
        if (message.m_nResult == kF6TooManyPixels) return ToResult(QVNET_ERROR_WALL_PIXELS);
        if (message.m_nResult == kF6WrongScaling) return ToResult(QVNET_ERROR_WALL_SCALING);
        if (message.m_nResult == kF6TooManyWindows) return ToResult(QVNET_ERROR_WALL_WINDOWS);
        return nDone;
    });
}

int32_t QVNET_NVD_GetPlan(int32_t lLoginID, const char* szCompositeID, NVD_WALL_PLAN* pPlans, int32_t nCapacity,
                          int32_t* pnCount, uint32_t nWait) {
    return OnScreen(szCompositeID, nCapacity > 0, [&] {
        CF6JsonNVDPlan message(szCompositeID);
        return ReadF6Records(lLoginID, message, "decoderSplit.getPlan", pPlans, nCapacity, pnCount, nWait);
    });
}

int32_t QVNET_NVD_SetPlan(int32_t lLoginID, const char* szCompositeID, NVD_WALL_PLAN* pPlans, int32_t nCount,
                          uint32_t nWait) {
    return OnScreen(szCompositeID, nCount == 0 || (nCount > 0 && pPlans), [&] {
        CF6JsonNVDPlan message(szCompositeID);
        message.SetPlans({pPlans, static_cast<size_t>(nCount)});
        return Server::Exec(lLoginID, message, "decoderSplit.setPlan", nWait);
    });
}

int32_t QVNET_NVD_TourControl(int32_t lLoginID, const char* szCompositeID, int32_t nOperation) {
    static constexpr const char* kMethods[] = {"decoderSplit.enableTour", "decoderSplit.enableTour",
                                               "decoderSplit.nextScene", "decoderSplit.prevScene"};
    return OnScreen(szCompositeID, nOperation >= 0 && nOperation < std::ssize(kMethods), [&] {
        return Server::Exec(lLoginID, CF6JsonNVDTourControl(szCompositeID, nOperation), kMethods[nOperation]);
    });
}

int32_t QVNET_NVD_IsTourPaused(int32_t lLoginID, const char* szCompositeID, int32_t* pbPaused) {
    return OnScreen(szCompositeID, true, [&] {
        return ReadF6(lLoginID, CF6JsonNVDTourState(szCompositeID), "decoderSplit.isTourEnabled", pbPaused,
                      Server::kWaitMs);
    });
}
