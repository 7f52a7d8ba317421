// A map that threads share. Values are copied out.
#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

template <class Key, class Value>
class CLockedMap {
  public:
    // Replaces an earlier value.
    void Set(const Key& key, Value value) {
        std::optional<Value> old;  // destroyed after the lock is released
        std::lock_guard lock(m_mutex);
        auto [it, bNew] = m_map.try_emplace(key, std::move(value));
        if (!bNew) {
            old = std::move(it->second);
            it->second = std::move(value);
        }
    }
    std::optional<Value> Find(const Key& key) const {
        std::lock_guard lock(m_mutex);
        const auto it = m_map.find(key);
        return it == m_map.end() ? std::nullopt : std::optional<Value>(it->second);
    }
    std::optional<Value> Take(const Key& key) {
        std::lock_guard lock(m_mutex);
        auto node = m_map.extract(key);
        return node.empty() ? std::nullopt : std::optional<Value>(std::move(node.mapped()));
    }
    std::map<Key, Value> TakeAll() {
        std::lock_guard lock(m_mutex);
        return std::exchange(m_map, {});
    }
    std::vector<std::pair<Key, Value>> GetAll() const {
        std::lock_guard lock(m_mutex);
        return {m_map.begin(), m_map.end()};
    }
    size_t GetSize() const {
        std::lock_guard lock(m_mutex);
        return m_map.size();
    }

  private:
    mutable std::mutex m_mutex;
    std::map<Key, Value> m_map;
};
