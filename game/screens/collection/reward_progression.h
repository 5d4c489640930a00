#pragma once

#include <span>
#include <string_view>

namespace engine::ui::doc {
class Element;
}

namespace game {

// One reward on the progress bar.
struct RewardPreview {
    int threshold;  // the progress that earns it
    std::string_view rewardKey, icon;
    float glowThreshold;  // the place of its glow on the bar, 0 to 1
};

// A bar that fills towards a row of rewards, which need not stand as far apart as their thresholds.
class RewardProgression {
public:
    std::span<const RewardPreview> rewards;  // sorted by threshold, the least first

    // From 0 to 1, straight from reward to reward; from the last one on towards `most`.
    float CalculateSliderValue(float progress, float most) const;

    // Builds it anew in this element. What has been reached has the class "is-unlocked".
    void UpdateRewardProgressionBar(engine::ui::doc::Element& bar, float value) const;
};

}  // namespace game
