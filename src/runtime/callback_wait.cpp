#include "runtime/callback_wait.h"

#include <algorithm>
#include <cstdint>

#include "runtime/intervals.h"
#include "runtime/threads.h"

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

namespace {

thread_local int32_t t_nDepth = 0;
thread_local Clock::duration t_spent{};

}  // namespace

CCallbackWait::CCallbackWait() noexcept {
    if (t_nDepth++ == 0) t_spent = {};
}

CCallbackWait::~CCallbackWait() {
    --t_nDepth;
}

void CCallbackWait::Spend(const std::function<void(milliseconds)>& wait) {
    if (AX_OS::IsLibraryThread()) return;
    const CCallbackWait atLeastThis;
    const auto left = std::chrono::ceil<milliseconds>(milliseconds(Intervals().nCallbackEndWaitMs) - t_spent);
    const auto start = Clock::now();
    wait(std::max(left, milliseconds(0)));
    t_spent += Clock::now() - start;
}
