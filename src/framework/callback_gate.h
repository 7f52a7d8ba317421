// What all callbacks of an operation handle go through, so that none comes after its end:
//
//     if (const CCallbackGate::CPass pass{GetGate()}) callback(...);
//
// The data center shuts the gate when the handle or its login ends, and waits for those who are inside. A thread of the
// library doesn't wait: after a reconnection, with a lost login, or inside a callback. So a gate can be found for as
// long as its module lives, and the application's own stop or logout waits at it even when the handle is long gone.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

class CCallbackGate {
  public:
    using List = std::vector<std::shared_ptr<CCallbackGate>>;

    static std::shared_ptr<CCallbackGate> Create(int32_t nHandle, int32_t nLoginID);
    static List OfHandle(int32_t nHandle);
    static List OfLogin(int32_t nLoginID);
    ~CCallbackGate();

    // Held while the application is called. Several may be held at once, also by one thread. Whoever calls it more than
    // once with one of them asks IsShut before each call.
    class CPass {
      public:
        explicit CPass(CCallbackGate& gate) : m_pGate(gate.Enter() ? &gate : nullptr) {}
        ~CPass() {
            if (m_pGate) m_pGate->Leave();
        }
        CPass(const CPass&) = delete;
        CPass& operator=(const CPass&) = delete;
        explicit operator bool() const { return m_pGate != nullptr; }  // false when the gate was shut

      private:
        CCallbackGate* const m_pGate;
    };

    void Shut();  // for good
    bool IsShut() const { return m_bShut; }
    // Waits until nobody is inside, as long as CCallbackWait allows.
    void AwaitEmpty();

    int32_t GetHandle() const { return m_nHandle; }

  private:
    CCallbackGate(int32_t nHandle, int32_t nLoginID) : m_nHandle(nHandle), m_nLoginID(nLoginID) {}
    bool Enter();
    void Leave();

    const int32_t m_nHandle;
    const int32_t m_nLoginID;
    std::mutex m_mutex;
    std::condition_variable m_emptied;
    std::atomic<bool> m_bShut{false};  // set under the lock
    int32_t m_nInside = 0;
};
