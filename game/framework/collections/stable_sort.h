#pragma once

#include <algorithm>
#include <functional>

namespace game {

// For short lists, in which equal items must keep their order. The library's own does not compile without a warning.
template <class Range, class Less = std::ranges::less, class Key = std::identity>
void StableSort(Range& items, Less less = {}, Key key = {}) {
    for (auto item = items.begin(); item != items.end(); ++item)
        std::rotate(std::ranges::upper_bound(items.begin(), item, std::invoke(key, *item), less, key), item, item + 1);
}

}  // namespace game
