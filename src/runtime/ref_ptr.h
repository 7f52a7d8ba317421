// Reference-counted objects and the pointer that holds them.
//
// Modules, messages, connections and records cross threads inside a CRefPtr. An object starts with a count of 0:
// it belongs to nobody until the first pointer takes it, and deletes itself when the last one lets it go.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <utility>

namespace AX_OS {

class AtomicCount {
  public:
    // True when the new value is not 0.
    bool Increment() { return m_nCount.fetch_add(1, std::memory_order_relaxed) + 1 != 0; }
    // Leaves a count of 0 alone. True when it was above.
    bool IncrementIfHeld() {
        int32_t n = m_nCount.load(std::memory_order_relaxed);
        while (n > 0 && !m_nCount.compare_exchange_weak(n, n + 1, std::memory_order_acq_rel))
            ;
        return n > 0;
    }
    // True when the new value is 0.
    bool Decrement() { return m_nCount.fetch_sub(1, std::memory_order_acq_rel) == 1; }
    // True when the caller took the count away from 0; n below 1 changes nothing.
    bool Add(int32_t n) { return n >= 1 && m_nCount.fetch_add(n, std::memory_order_acq_rel) == 0; }
    int32_t Get() const { return m_nCount.load(std::memory_order_acquire); }

  private:
    std::atomic<int32_t> m_nCount{0};
};

class IReferable {
  public:
    IReferable() = default;
    // A copy is an object of its own, held by nobody yet.
    IReferable(const IReferable&) {}
    IReferable& operator=(const IReferable&) { return *this; }
    virtual ~IReferable() = default;

    // Gives one reference up. Returns non-zero when it was the last and the object is gone.
    virtual int32_t Release();

  protected:
    AtomicCount m_count;

  private:
    template <class T>
    friend class CRefPtr;
    void AddReference() { m_count.Increment(); }
    bool AddReferenceIfHeld() { return m_count.IncrementIfHeld(); }
};

// A pointer object may be copied from by many threads at once; one that is assigned while others read it must be
// guarded by its owner, as any other variable.
template <class T = IReferable>
class CRefPtr {
  public:
    CRefPtr() = default;
    CRefPtr(std::nullptr_t) {}
    CRefPtr(T* pObject) : m_pObject(pObject) { AddReference(); }
    CRefPtr(const CRefPtr& other) : m_pObject(other.m_pObject) { AddReference(); }
    CRefPtr(CRefPtr&& other) noexcept : m_pObject(std::exchange(other.m_pObject, nullptr)) {}
    template <class U, class = std::enable_if_t<std::is_convertible_v<U*, T*>>>
    CRefPtr(const CRefPtr<U>& other) : m_pObject(other.Get()) {
        AddReference();
    }
    template <class U, class = std::enable_if_t<std::is_convertible_v<U*, T*>>>
    CRefPtr(CRefPtr<U>&& other) noexcept : m_pObject(other.Detach()) {}
    ~CRefPtr() {
        if (m_pObject) m_pObject->Release();
    }

    // The new object gains its reference before the old one loses its own.
    CRefPtr& operator=(CRefPtr other) noexcept {
        std::swap(m_pObject, other.m_pObject);
        return *this;
    }
    void Reset(T* pObject = nullptr) { *this = CRefPtr(pObject); }

    // For those who know an object without holding it: empty when its last reference is gone already. Its memory must
    // still be there, so its destructor makes them forget it.
    static CRefPtr IfHeld(T* pObject) {
        CRefPtr held;
        if (pObject && pObject->AddReferenceIfHeld()) held.m_pObject = pObject;
        return held;
    }

    T* Get() const { return m_pObject; }
    T* operator->() const { return m_pObject; }
    T& operator*() const { return *m_pObject; }
    bool IsNull() const { return m_pObject == nullptr; }
    explicit operator bool() const { return m_pObject != nullptr; }

    // The same object seen as a U; empty when it is none.
    template <class U>
    CRefPtr<U> Cast() const {
        return CRefPtr<U>(dynamic_cast<U*>(m_pObject));
    }

    // Leaves the pointer empty and hands its reference to the caller.
    T* Detach() noexcept { return std::exchange(m_pObject, nullptr); }

    template <class U>
    bool operator==(const CRefPtr<U>& other) const {
        return m_pObject == other.Get();
    }

  private:
    void AddReference() {
        if (m_pObject) m_pObject->AddReference();
    }

    T* m_pObject = nullptr;
};

template <class T, class... Args>
CRefPtr<T> MakeRef(Args&&... args) {
    return CRefPtr<T>(new T(std::forward<Args>(args)...));
}

}  // namespace AX_OS
