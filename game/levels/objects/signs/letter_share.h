#pragma once

#include <algorithm>
#include <string_view>
#include <utility>

#include "engine/ui/text.h"
#include "game/framework/util/budgets.h"

namespace game {

// What one sign takes of a budget that all signs share. A text that comes too late is cut.
template <const Budget& kAll> class LetterShare {
public:
    LetterShare() = default;
    LetterShare(const LetterShare&) = delete;
    ~LetterShare() { all_ -= mine_; }

    std::string_view Take(std::string_view text) {
        all_ -= std::exchange(mine_, 0);
        text = engine::ui::FirstUnits(text, std::max(int(kAll.most) - all_, 0));
        all_ += mine_ = int(text.size());
        return text;
    }

private:
    int mine_ = 0;  // bytes
    static inline int all_ = 0;
};

}  // namespace game
