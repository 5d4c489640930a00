#include "game/editor/filtering/filterable.h"

#include <algorithm>

#include "game/framework/util/words.h"

using game::InCapitals;

namespace game {

bool EqualsIgnoringCase(std::string_view a, std::string_view b) { return a == b || InCapitals(a) == InCapitals(b); }

bool FilterState::IsHiddenByFilter(std::string_view id) const {
    return std::ranges::any_of(filters_, [&](const std::string& each) { return EqualsIgnoringCase(each, id); });
}

void FilterState::SetHiddenByFilter(std::string_view id, bool hidden) {
    if (IsHiddenByFilter(id) == hidden) return;
    if (hidden) filters_.emplace_back(id);
    else std::erase_if(filters_, [&](const std::string& each) { return EqualsIgnoringCase(each, id); });
    UpdateVisibility();
}

}  // namespace game
