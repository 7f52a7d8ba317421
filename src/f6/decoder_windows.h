// The methods of "decoderSplit": windows, scenes, plans and tours of one screen of a wall.
//
// What is to be written is given to a Set function, which corrects the intervals in the caller's own records.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/decoder_windows.h"
#include "runtime/text.h"

// A message about a screen, which is named beside the method.
template <class In, class Out>
class CF6ScreenMessage : public CF6Message<In, Out> {
  protected:
    CF6ScreenMessage(const char* szCompositeID, const typename CF6Message<In, Out>::CTables& tables)
        : CF6Message<In, Out>(tables) {
        constexpr size_t kLongestID = 47;
        this->Member("CompositeID") = FieldText(szCompositeID, kLongestID);
    }
};

using CWallRect = int32_t[4];

struct COpenedWindow {
    int32_t nWindow;
    int32_t nZorder;
};

// "decoderSplit.openWindow"
class CF6JsonNVDOpenWnd : public CF6ScreenMessage<CWallRect, COpenedWindow> {
  public:
    explicit CF6JsonNVDOpenWnd(const char* szCompositeID);
};

// "decoderSplit.setRect"
class CF6JsonNVDMoveWnd : public CF6ScreenMessage<CWallRect, CF6None> {
  public:
    CF6JsonNVDMoveWnd(const char* szCompositeID, int32_t nWindow);
};

// "decoderSplit.closeWindow", and "decoderSplit.setTopWindow", which says no more
class CF6JsonNVDCloseWnd : public CF6ScreenMessage<CF6None, CF6None> {
  public:
    CF6JsonNVDCloseWnd(const char* szCompositeID, int32_t nWindow);
};
using CF6JsonNVDTopWnd = CF6JsonNVDCloseWnd;

// "decoderSplit.getSource", "decoderSplit.setSource"
class CF6JsonNVDWndSrc : public CF6ScreenMessage<NVD_WINDOW_SOURCE_LIST, NVD_WINDOW_SOURCE_LIST> {
  public:
    CF6JsonNVDWndSrc(const char* szCompositeID, int32_t nWindow);
    void SetSources(NVD_WINDOW_SOURCE_LIST& sources);
};

// "decoderSplit.getScene", "decoderSplit.setScene"
class CF6JsonNVDScene : public CF6ScreenMessage<NVD_WALL_SCENE, NVD_WALL_SCENE> {
  public:
    explicit CF6JsonNVDScene(const char* szCompositeID);
    void SetScene(NVD_WALL_SCENE* pScene);  // may be null
};

// "decoderSplit.getPlan", whose output is a cleared array of plans, and "decoderSplit.setPlan"
class CF6JsonNVDPlan : public CF6ScreenMessage<std::span<const NVD_WALL_PLAN>, CF6None> {
  public:
    explicit CF6JsonNVDPlan(const char* szCompositeID);
    CF6JsonNVDPlan(const CF6JsonNVDPlan&) = delete;
    // With a timed plan that doesn't end after its start there is no request.
    void SetPlans(std::span<NVD_WALL_PLAN> plans);
    using CF6ScreenMessage::ParseJson;
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;

  private:
    std::span<const NVD_WALL_PLAN> m_plans;
};

// "decoderSplit.enableTour", "decoderSplit.nextScene" or "decoderSplit.prevScene", by QVNET_WALL_TOUR_...
class CF6JsonNVDTourControl : public CF6ScreenMessage<CF6None, CF6None> {
  public:
    CF6JsonNVDTourControl(const char* szCompositeID, int32_t nOperation);
};

// "decoderSplit.isTourEnabled"; the output is 1 when the tour is paused.
class CF6JsonNVDTourState : public CF6ScreenMessage<CF6None, int32_t> {
  public:
    explicit CF6JsonNVDTourState(const char* szCompositeID);
};
