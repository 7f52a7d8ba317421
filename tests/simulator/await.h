// The one way of every test to wait for what nobody announces.
#pragma once

#include <chrono>
#include <thread>

inline constexpr std::chrono::seconds kPatience{60};  // for what must happen, however slow the machine

template <class Condition>
bool Await(Condition condition) {
    const auto end = std::chrono::steady_clock::now() + kPatience;
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}
