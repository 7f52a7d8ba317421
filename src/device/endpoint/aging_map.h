// Values that are found by their key, and given up in the order in which they came. A key may have several.
#pragma once

#include <chrono>
#include <cstddef>
#include <list>
#include <map>
#include <utility>
#include <vector>

// Its owner guards it.
template <class Key, class Value>
class CAgingMap {
  public:
    using Clock = std::chrono::steady_clock;

    size_t GetSize() const { return m_entries.size(); }

    // Returns the time at which its life is over.
    Clock::time_point Add(const Key& key, Value value, std::chrono::milliseconds life) {
        m_entries.push_back({key, std::move(value), Clock::now() + life});
        m_byKey.emplace(key, std::prev(m_entries.end()));
        return m_entries.back().end;
    }

    // The oldest of a key; null when there is none.
    Value* Find(const Key& key) {
        const auto it = m_byKey.lower_bound(key);
        return it != m_byKey.end() && it->first == key ? &it->second->value : nullptr;
    }

    // Takes out all of a key, the oldest first.
    std::vector<Value> Take(const Key& key) {
        std::vector<Value> values;
        for (auto it = m_byKey.lower_bound(key); it != m_byKey.end() && it->first == key; it = m_byKey.erase(it)) {
            values.push_back(std::move(it->second->value));
            m_entries.erase(it->second);
        }
        return values;
    }

    // Takes out those whose life is over, and hands them to a function. Returns when that of the next one will be.
    template <class Handler>
    Clock::time_point Expire(Clock::time_point now, Handler onExpired) {
        while (!m_entries.empty() && m_entries.front().end <= now) {
            onExpired(std::move(m_entries.front().value));
            DropOldest();
        }
        return m_entries.empty() ? Clock::time_point::max() : m_entries.front().end;
    }
    Clock::time_point Expire(Clock::time_point now) {
        return Expire(now, [](Value&&) {});
    }

    bool DropOldest() {
        if (m_entries.empty()) return false;
        m_byKey.erase(m_byKey.lower_bound(m_entries.front().key));
        m_entries.pop_front();
        return true;
    }

    void Clear() {
        m_byKey.clear();
        m_entries.clear();
    }

  private:
    struct Entry {
        Key key;
        Value value;
        Clock::time_point end;
    };
    std::list<Entry> m_entries;
    std::multimap<Key, typename std::list<Entry>::iterator> m_byKey;  // equal keys stand in the order of arrival
};
