#pragma once

#include <algorithm>
#include <functional>
#include <numeric>
#include <vector>

namespace game {

// Sorts, and keeps equal items in their order. std::stable_sort doesn't compile without a warning.
template <class Range, class Less = std::ranges::less, class Key = std::identity>
void StableSort(Range& items, Less less = {}, Key key = {}) {
    const auto comesFirst = [&](std::size_t a, std::size_t b) {
        return bool(std::invoke(less, std::invoke(key, items[a]), std::invoke(key, items[b])));
    };
    std::vector<std::size_t> order(items.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, [&](std::size_t a, std::size_t b) { return comesFirst(a, b) || (a < b && !comesFirst(b, a)); });
    std::vector<std::ranges::range_value_t<Range>> sorted;
    sorted.reserve(order.size());
    for (const std::size_t index : order) sorted.push_back(std::move(items[index]));
    std::ranges::move(sorted, items.begin());
}

}  // namespace game
