#include "game/screens/levels/results/level_objectives.h"

#include "game/framework/localization/language.h"
#include "game/screens/levels/level_views.h"

using namespace engine;

namespace game {

static constexpr int kFirstStarMs = 600, kStarMs = 500;

void AddObjectives(doc::Element& parent, std::span<const LevelObjective> objectives) {
    int next = kFirstStarMs;
    for (const LevelObjective& objective : objectives) {
        doc::Element& row = AddBox(parent, "row objective");
        doc::Element& star = AddBox(row, objective.cleared ? "star is-coming" : "star unlit");
        AddLabel(row, Language::GetTranslation(objective.text), "small");
        if (!objective.cleared) continue;
        star.After(next, [&star] { star.Class("is-coming", false); });
        next += kStarMs;
    }
}

}  // namespace game
