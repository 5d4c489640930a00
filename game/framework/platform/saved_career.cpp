#include "game/framework/platform/saved_career.h"

#include <algorithm>

namespace game {

bool SavedCareer::HasGoneOnFrom(const SavedCareer& other) const {
    if (other.state.empty()) return false;
    return state == other.state || std::ranges::any_of(past, [&](const std::string& before) {
               return before == other.state || before == other.olderState;
           });
}

}  // namespace game
