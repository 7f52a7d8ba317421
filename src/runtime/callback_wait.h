// How long a stop, a close or a logout waits for the application's callbacks: three seconds in all, however many places
// it waits in, and not at all on a thread of the library, which may be the one that it would wait for.
//
// Every exported function has one of these (ApiCall). Only the waits below use its time up, not those for a device.
#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>

class CCallbackWait {
  public:
    // The waits of this thread share one allowance while the outermost of these lives. Without one each has its own.
    CCallbackWait() noexcept;
    ~CCallbackWait();
    CCallbackWait(const CCallbackWait&) = delete;
    CCallbackWait& operator=(const CCallbackWait&) = delete;

    // Runs a wait, which must not take longer than what is left. That may be nothing.
    static void Spend(const std::function<void(std::chrono::milliseconds left)>& wait);

    template <class Condition>
    static void Until(std::condition_variable& changed, std::unique_lock<std::mutex>& lock, Condition condition) {
        Spend([&](std::chrono::milliseconds left) { changed.wait_for(lock, left, condition); });
    }
};
