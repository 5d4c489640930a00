#pragma once

#include <algorithm>
#include <cstddef>
#include <ranges>
#include <unordered_set>
#include <vector>

namespace game {

// A list that holds each item once, in the order they came, and quickly tells whether it holds one. It can be read like any
// other list, and passed as a span.
template <class T> class UniqueList {
public:
    using value_type = T;

    bool Add(const T& item) {  // false: it is there already
        if (!known_.insert(item).second) return false;
        items_.push_back(item);
        return true;
    }
    template <std::ranges::input_range R> bool AddRange(R&& items) {  // true: at least one was new
        bool any = false;
        for (const T& item : items) any |= Add(item);
        return any;
    }
    bool Remove(const T& item) {
        const auto known = known_.find(item);
        if (known == known_.end()) return false;
        items_.erase(std::ranges::find(items_, *known));
        known_.erase(known);
        return true;
    }
    void Clear() {
        items_.clear();
        known_.clear();
    }

    bool Contains(const T& item) const { return known_.contains(item); }
    // Compares without regard to order or repetition
    template <std::ranges::input_range R> bool SetEquals(R&& items) const {
        UniqueList others;
        others.AddRange(items);
        return others.known_ == known_;
    }

    std::size_t size() const { return items_.size(); }
    bool empty() const { return items_.empty(); }
    auto begin() const { return items_.begin(); }
    auto end() const { return items_.end(); }
    const T* data() const { return items_.data(); }
    const T& operator[](std::size_t i) const { return items_[i]; }

private:
    std::vector<T> items_;
    std::unordered_set<T> known_;
};

}  // namespace game
