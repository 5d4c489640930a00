#include "game/screens/collection/reward_progression.h"

#include "engine/ui/doc/basics.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/words.h"

using namespace engine;
namespace doc = ui::doc;

namespace game {

float RewardProgression::CalculateSliderValue(float progress, float most) const {
    Vec2 from, to{most, 1};  // from one reward to the next: points, and place on the bar
    for (const RewardPreview& reward : rewards) {
        const Vec2 point{float(reward.threshold), reward.glowThreshold};
        if (point.x > progress) {
            to = point;
            break;
        }
        from = point;
    }
    return to.x > from.x ? Lerp(from.y, to.y, Clamp01((progress - from.x) / (to.x - from.x))) : to.y;
}

void RewardProgression::UpdateRewardProgressionBar(doc::Element& bar, float value) const {
    const auto add = [](doc::Element& parent, std::string_view classes) -> doc::Element& {
        const auto element = parent.AddNew();
        element->SetClasses(classes);
        return *element;
    };
    bar.Clear();
    add(add(bar, "rewards__track"), "rewards__fill").Inline().Width(doc::Percent(100 * value));
    for (const RewardPreview& reward : rewards) {
        doc::Element& tile = add(bar, "reward");
        tile.Inline().Left(doc::Percent(100 * reward.glowThreshold));
        tile.Class("is-unlocked", value >= reward.glowThreshold);
        add(tile, "reward__icon reward__icon--" + std::string(reward.icon));
        const std::string title = InCapitals(Language::GetTranslation(LanguageKey::FromData(reward.rewardKey)));
        tile.AddNew<doc::Label>(title)->SetClasses("reward__title");
        tile.AddNew<doc::Label>(std::to_string(reward.threshold))->SetClasses("reward__threshold");
    }
}

}  // namespace game
