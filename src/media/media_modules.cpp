#include "media/media_modules.h"

#include "framework/session_interfaces.h"
#include "media/jobs/file_comm_mdl.h"
#include "media/sessions/live_view_mdl.h"
#include "media/sessions/play_file_comm_mdl.h"
#include "media/sessions/playback_mdl.h"
#include "media/sessions/talk_mdl.h"
#include "media/sessions/trans_comm_mdl.h"

namespace {

template <class Module>
CoreFrame::CCommMdlRef Make(int32_t nHandle, int32_t nLoginID) {
    return CoreFrame::CCommMdlRef(new Module(nHandle, nLoginID));
}

}  // namespace

void RegisterMediaModules() {
    SetModuleFactory(kLiveViewModule, Make<CLiveViewMdl>);
    SetModuleFactory(kPlaybackModule, Make<CPlaybackMdl>);
    SetModuleFactory(kTalkModule, Make<CTalkMdl>);
    SetModuleFactory(kFileModule, Make<CFileCommMdl>);
    SetModuleFactory(kSerialModule, Make<CTransCommMdl>);
    SetModuleFactory(kLocalPlaybackModule, Make<CPlayFileCommMdl>);
}
