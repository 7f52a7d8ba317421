// What the tests of live views share.
#pragma once

#include <atomic>
#include <functional>

#include "api/api_test.h"
#include "simulator/live_cameras.h"
#include "simulator/media_frames.h"

// An application's view: it keeps what its plain callback gets.
class CViewer {
  public:
    // The action runs in the callback, after the piece has been kept.
    CViewer(int32_t lLoginID, int32_t nChannel, int32_t nPlayType = QVNET_PLAY_REAL,
            std::function<void(int32_t)> action = {})
        : m_action(std::move(action)), m_lHandle(QVNET_RealPlayEx(lLoginID, nChannel, nullptr, nPlayType)) {
        EXPECT_GT(m_lHandle, 0) << std::hex << QVNET_GetLastError();
        QVNET_SetRealDataCallBack(m_lHandle, OnData, this);
    }
    ~CViewer() { QVNET_StopRealPlay(m_lHandle); }

    int32_t GetHandle() const { return m_lHandle; }
    media_test::Bytes GetBytes() const {
        std::lock_guard lock(m_mutex);
        return m_bytes;
    }
    // Waits for as many bytes, and then begins anew.
    testing::AssertionResult Gets(const media_test::Bytes& wanted) {
        Await([&] { return GetBytes().size() >= wanted.size(); });
        std::lock_guard lock(m_mutex);
        const media_test::Bytes bytes = std::exchange(m_bytes, {});
        if (bytes == wanted) return testing::AssertionSuccess();
        return testing::AssertionFailure() << bytes.size() << " other bytes than the " << wanted.size();
    }

  private:
    static void OnData(int32_t lHandle, uint32_t nType, const uint8_t* pData, uint32_t nLength, void* pUser) {
        auto& viewer = *static_cast<CViewer*>(pUser);
        EXPECT_EQ(lHandle, viewer.m_lHandle);
        EXPECT_EQ(nType, QVNET_DATA_RAW);
        {
            std::lock_guard lock(viewer.m_mutex);
            media_test::Append(viewer.m_bytes, {pData, nLength});
        }
        if (viewer.m_action) viewer.m_action(lHandle);
    }

    const std::function<void(int32_t)> m_action;
    mutable std::mutex m_mutex;
    media_test::Bytes m_bytes;
    const int32_t m_lHandle;
};

// Bytes that differ with their number.
inline media_test::Bytes MakeLiveBytes(uint32_t nNumber, size_t nBytes = 9001) {
    return media_test::Text(MakeStreamBody(nNumber, nBytes));
}

// A device that is asked for its live views in F6, or not.
struct CLiveDevice {
    explicit CLiveDevice(bool bF6 = false, const CDeviceSettings& settings = {}) : device(settings) {
        if (!bF6) device.SetF6("Global.getCaps", R"({"caps":[]})");
    }
    ~CLiveDevice() { EXPECT_THAT(device.GetFaults(), testing::IsEmpty()); }

    int32_t LogIn(int32_t nLoginType = QVNET_LOGIN_ADDRESS) const {
        LoginRequestV30 request = MakeLogin(device);
        request.nLoginType = nLoginType;
        return ::LogIn(request).lLoginID;
    }
    // Returns when the device has all that was sent to it, and the library all that it has sent over the main link.
    void Sync(int32_t lLoginID) {
        SetValue(device, 0, "here");
        EXPECT_EQ(AskValue(lLoginID, 0), "here");
    }

    CSimulatedDevice device;
    CLiveCameras cameras{device};
};
