#pragma once

#include <algorithm>
#include <string_view>
#include <utility>

#include "engine/ui/text.h"
#include "game/framework/util/budgets.h"

namespace game {

// What one sign takes of a budget that all signs share. A text that comes too late is cut, and so is one that would leave too
// little to the others: in a world, they may be somebody else's.
template <const Budget& kAll> class LetterShare {
public:
    LetterShare() = default;
    LetterShare(const LetterShare&) = delete;
    ~LetterShare() { all_ -= mine_; }

    std::string_view Take(std::string_view text) {
        all_ -= std::exchange(mine_, 0);
        text = engine::ui::FirstUnits(text, std::clamp(int(kAll.most) - all_, 0, int(kAll.most) / 10));
        all_ += mine_ = int(text.size());
        return text;
    }

private:
    int mine_ = 0;  // bytes
    static inline int all_ = 0;
};

}  // namespace game
