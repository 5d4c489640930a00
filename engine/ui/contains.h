#pragma once

#include <algorithm>

namespace engine::ui {

template <class R, class T, class P = std::identity> bool Contains(const R& range, const T& value, P projection = {}) {
    return std::ranges::find(range, value, projection) != std::ranges::end(range);
}

}  // namespace engine::ui
