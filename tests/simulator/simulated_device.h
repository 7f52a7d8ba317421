// A device on loopback, in the test's own process.
//
//     CSimulatedDevice device({.nChannels = 16});
//     device.SetAnswer(0xA4, 7, "SERIAL0123");                    // what it answers
//     device.Disturb("magicBox.getDeviceType", {.nCopies = 0});   // and what goes wrong
//     ... log in to 127.0.0.1 at device.GetPort() with device.GetSettings().strUser and strPassword ...
//     EXPECT_EQ(device.WaitFor(0xC1).Get8(16), 18);               // what it was asked
//
// It takes logins and their further connections, answers every question at once, keeps what is configured, and streams.
// Everything may be called from any thread, also from inside an answer. Answers run on the device's own thread: they
// must not wait for the test. What breaks the protocol goes to the standard error and into GetFaults.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <list>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "simulator/device_frame.h"
#include "simulator/device_memory.h"
#include "simulator/device_settings.h"
#include "simulator/disturbance.h"
#include "simulator/link_loop.h"
#include "simulator/login_desk.h"
#include "simulator/media_streams.h"

struct CDeviceLink {
    enum EKind { kNew, kMain, kSub, kMedia };

    int nId = 0;
    EKind eKind = kNew;
    uint32_t nSession = 0;  // of the login
    uint8_t nType = 0;      // of a sub-connection: 1 media, 3 and 5 the two further ones
    uint8_t nChannel = 0;   // of a media connection, from 0
    bool bDialled = false;  // by the device itself
};

class CSimulatedDevice : private ILinkOwner {
  public:
    using F5Parameters = CDeviceMemory::F5Parameters;

    explicit CSimulatedDevice(const CDeviceSettings& settings = {});
    ~CSimulatedDevice() override;

    uint16_t GetPort() const { return m_loop.GetPort(); }
    const CDeviceSettings& GetSettings() const { return m_settings; }

    // What it answers -------------------------------------------------------------------------------------------------

    // Answers in place of the device. The last one set for a request counts; a null function gives it back.
    void On(CAsked asked, Answer answer);
    // The device's own answer, for functions that only change something in it. Only to be called by them.
    CFrames AnswerItself(const CDeviceRequest& request);

    // The tables of the queries: what is answered to a command's type byte (GetTypeOffset), as the answer's body or as
    // a frame with header bytes of its own. The device fills in the command and what it echoes.
    void SetAnswer(uint8_t nCommand, uint8_t nType, const char* szBody) {
        SetAnswer(nCommand, nType, std::string(szBody));
    }
    void SetAnswer(uint8_t nCommand, uint8_t nType, std::string strBody);
    void SetAnswer(uint8_t nCommand, uint8_t nType, CDeviceFrame frame);

    // Configuration blocks (0xA3, 0xC1). The parameter is mostly a channel. Of types 13 and 14 the first of four
    // leading bytes counts.
    void SetConfig(int nType, std::string strBlock, uint32_t nParameter = 0);
    std::string GetConfig(int nType, uint32_t nParameter = 0) const;

    // F5 settings, without "Request". They are found by all of a request's parameters, else by "Channel", else by name.
    void SetF5(const std::string& strName, const std::string& strJson, const F5Parameters& parameters = {});
    CJson GetF5(const std::string& strName, const F5Parameters& parameters = {}) const;

    // The "params" of the answer to an F6 method, and tables behind configManager ("Name:2" for channel 2 in "params").
    void SetF6(const std::string& strMethod, const std::string& strParams, std::string strTail = "");
    void SetF6Config(const std::string& strName, const std::string& strTable);
    CJson GetF6Config(const std::string& strName) const;

    void SetChannelNames(std::vector<std::string> names);
    std::vector<std::string> GetChannelNames() const;

    // What goes wrong -------------------------------------------------------------------------------------------------

    void Disturb(CAsked asked, CDisturbance disturbance, int nTimes = INT32_MAX);
    void StopDisturbing();  // from the next request on
    void Stall();           // holds all answers from now on
    void ReleaseAnswers();  // sends what was held, in order, and ends a stall

    void DropLinks(bool bReset = false);  // it stays reachable
    void DropLink(int nLink, bool bReset = false);
    void GoOffline();  // drops its links and refuses new ones
    void GoOnline();   // at the same port

    // What it was asked -----------------------------------------------------------------------------------------------

    // Oldest first; the last 20000 are kept.
    std::vector<CDeviceRequest> GetRequests(const CAsked& asked = CAsked::Anything()) const;
    size_t CountRequests(const CAsked& asked = CAsked::Anything()) const { return GetRequests(asked).size(); }
    // The n-th such request, waited for if need be until the device has dealt with it. Throws when it doesn't come
    // within half a minute.
    CDeviceRequest WaitFor(const CAsked& asked, size_t n = 1) const;
    void ForgetRequests();

    std::vector<CDeviceLink> GetLinks() const;
    size_t CountLinks(CDeviceLink::EKind eKind) const;
    // Waits until there are as many links of a kind; throws as above.
    void WaitForLinks(CDeviceLink::EKind eKind, size_t nLinks) const;

    std::vector<std::string> GetFaults() const;  // of whoever spoke to it

    // What it says unasked --------------------------------------------------------------------------------------------

    // To all that are logged in, to the media links of a channel, or to one link. Frames of one call go out in one
    // piece. Returns how many links there were.
    size_t Push(const CFrames& frames);
    size_t PushMedia(uint8_t nChannel, const CFrames& frames);
    void PushTo(int nLink, const CFrames& frames);

    // What follows a live view (0x11, 0xBC) and a playback or download (0xC2, 0xCB, 0xBB).
    void SetLiveStream(CStreamPlan plan);
    void SetPlaybackStream(CStreamPlan plan);
    // Any other stream: copies of a frame with the plan's bodies. The name is for stopping it.
    void StartStream(int nLink, const std::string& strName, CDeviceFrame frame, CStreamPlan plan);
    void StopStream(const std::string& strName);

    // Dials in to an application's listening server and registers; returns the link. The login then comes over it.
    int Register(uint16_t nPort);
    // Opens a further connection there: type 3, or another for the media of a channel (from 0; -1 for any).
    int RegisterSub(uint16_t nPort, uint8_t nType, int nChannel = -1);

  private:
    struct CRule {
        CAsked asked;
        Answer answer;
    };
    struct CDisturbanceRule {
        CAsked asked;
        CDisturbance disturbance;
        int nTimes;
    };
    struct CPieces {
        std::string strBody;
        std::vector<size_t> sizes;
    };

    void OnOpened(int nLink) override;
    void OnFrame(int nLink, CDeviceFrame frame) override;
    void OnClosed(int nLink) override;
    std::optional<Clock::time_point> OnTurn(Clock::time_point now) override { return m_streams.Pump(now); }

    bool JoinPieces(CDeviceRequest& request);
    bool CheckRequest(const CDeviceRequest& request, const CDeviceLink& link);
    void ReportFault(const CDeviceRequest& request, const std::string& strFault);
    void Keep(const CDeviceRequest& request);
    CFrames MakeAnswer(const CDeviceRequest& request);
    CDisturbance TakeDisturbance(const CDeviceRequest& request);
    void Send(int nLink, const CFrames& frames, const CDisturbance& disturbance);
    void Deliver(int nLink, const CFrames& frames, const CDisturbance& disturbance);

    CDeviceFrame AnswerSubConnection(const CDeviceRequest& request);
    void AnswerLiveView(const CDeviceRequest& request);
    void AnswerPlayback(const CDeviceRequest& request);
    void FollowAnswer(int nLink, const CDeviceFrame& answer);
    int FindMediaLink(const CDeviceRequest& request, uint8_t nChannel);
    int DialIn(uint16_t nPort, uint8_t nType, int nChannel);
    CDeviceLink GetLink(int nLink) const;
    void ChangeLink(const CDeviceLink& link);
    size_t SendTo(const CFrames& frames, const std::function<bool(const CDeviceLink&)>& isMeant);
    template <class Condition>
    void Wait(Condition condition, const char* szFor) const;

    const CDeviceSettings m_settings;
    CDeviceMemory m_memory;

    mutable std::mutex m_mutex;  // for all up to the next blank line; never held while an answer is made
    mutable std::condition_variable m_changed;
    std::list<CRule> m_rules;
    std::list<CDisturbanceRule> m_disturbances;
    std::deque<CDeviceRequest> m_requests;
    size_t m_nForgotten = 0;  // requests that came before those
    std::map<int, CDeviceLink> m_links;
    std::vector<std::string> m_faults;
    CStreamPlan m_livePlan;
    CStreamPlan m_playbackPlan;

    // Of the device's thread.
    CLoginDesk m_logins;
    std::map<std::pair<int, uint32_t>, CPieces> m_pieces;  // of F6 calls, by link and id
    std::vector<std::function<void()>> m_held;
    bool m_bStalls = false;
    uint32_t m_nLastSession = 0x1000;
    uint16_t m_nServerPort = 0;                    // where it dialled in
    const uint32_t m_nNoSession = m_nLastSession;  // those of its logins come after it

    mutable CLinkLoop m_loop;
    CMediaStreams m_streams;
};
