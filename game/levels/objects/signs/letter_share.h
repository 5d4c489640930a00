#pragma once

#include <algorithm>
#include <map>
#include <string>
#include <string_view>
#include <utility>

#include "engine/ui/text.h"
#include "game/framework/util/budgets.h"

namespace game {

// The part of a budget that one sign uses, since all signs share it. If the budget is used up, or a text would leave too
// little for others, the text is cut. In a world, the signs on one plot share a part of it, so nobody takes anything from
// other plots.
template <const Budget& kAll> class LetterShare {
public:
    LetterShare() = default;
    LetterShare(const LetterShare&) = delete;
    ~LetterShare() { GiveBack(); }

    std::string_view Take(std::string_view text, std::string plot) {  // `plot`: the plot that the sign is on; "": none
        GiveBack();
        constexpr int kOne = int(kAll.most) / 10;
        const int inPlot = plot.empty() ? 0 : ofPlots_[plot];
        text = engine::ui::FirstUnits(text, std::clamp(int(kAll.most) - all_, 0, std::max(kOne - inPlot, 0)));
        all_ += mine_ = int(text.size());
        if (!plot.empty()) ofPlots_[plot] += mine_;
        plot_ = std::move(plot);
        return text;
    }

private:
    void GiveBack() {
        if (const auto plot = ofPlots_.find(plot_); plot != ofPlots_.end() && (plot->second -= mine_) <= 0)
            ofPlots_.erase(plot);
        all_ -= std::exchange(mine_, 0);
    }

    int mine_ = 0;  // bytes
    std::string plot_;
    static inline int all_ = 0;
    static inline std::map<std::string, int> ofPlots_;
};

}  // namespace game
