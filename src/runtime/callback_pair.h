// A callback of the application with its user word, always read and written as one.
#pragma once

#include <mutex>
#include <utility>

template <class Function>
struct CCallbackPair {
    Function pFunction = nullptr;
    void* pUser = nullptr;

    explicit operator bool() const { return pFunction != nullptr; }
    // Calls it, the user word last. Only for a pair that has a function.
    template <class... Args>
    auto operator()(Args&&... args) const {
        return pFunction(std::forward<Args>(args)..., pUser);
    }
};

// A pair that one thread sets while others read it.
template <class Function>
class CSharedCallback {
  public:
    void Set(Function pFunction, void* pUser) {
        std::lock_guard lock(m_mutex);
        m_pair = {pFunction, pUser};
    }
    CCallbackPair<Function> Get() const {
        std::lock_guard lock(m_mutex);
        return m_pair;
    }

  private:
    mutable std::mutex m_mutex;
    CCallbackPair<Function> m_pair;
};
