#pragma once

#include <mutex>
#include <optional>
#include <unordered_map>

namespace game::scripting {

// Stores one value for each host member or type, by its address. Those are never unloaded. For any thread.
template <class V> class MemberCache {
public:
    std::optional<V> TryGet(const void* member) const {
        const std::lock_guard lock(lock_);
        const auto found = values_.find(member);
        return found == values_.end() ? std::nullopt : std::optional(found->second);
    }
    void Set(const void* member, V value) {
        const std::lock_guard lock(lock_);
        values_.insert_or_assign(member, std::move(value));
    }
    template <class F> V GetOrAdd(const void* member, F compute) {  // `compute` may ask the cache itself
        if (std::optional<V> known = TryGet(member)) return *known;
        V value = compute();
        Set(member, value);
        return value;
    }
    void Clear() {
        const std::lock_guard lock(lock_);
        values_.clear();
    }

private:
    mutable std::mutex lock_;
    std::unordered_map<const void*, V> values_;
};

}  // namespace game::scripting
