#include "game/screens/menus/older_menus.h"

#include "engine/core/wait.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/label.h"
#include "game/framework/ui/labels.h"

using namespace engine;

namespace game {

void MenuLoading::OnAwake() {
    Menu::OnAwake();
    screenAustralia->SetActive(false);
}

Task<> MenuLoading::Load() {
    constexpr double kShown = 1.5;  // seconds
    co_await GameSeconds(kShown, Life());
    vyrgames->SetActive(false);
    co_await GameSeconds(0.01, Life());
    screenAustralia->SetActive(true);
    co_await GameSeconds(kShown, Life());
}

void MenuChampionship::OnUpdateLanguage() {
    Translate(*this, {{"ladder/championship_back", "BACK"},
                      {"ladder/championship_race_name", "RACE"},
                      {"ladder/leaderboard_title_event", "Next Event"},
                      {"ladder/leaderboard_title_first", "1ST PLACE:"},
                      {"ladder/leaderboard_title_ladder", "Ladder"},
                      {"ladder/leaderboard_title_race", "RACE TYPE:"}});
    // The kind of event is whatever the label says that it is
    if (const Transform* const type = GetTransform().Find("ladder/event_type"))
        if (auto* const label = type->Get<ui::sprite::Label>(); label && !label->languageKey.empty())
            Translate(*label, label->languageKey);
}

void MenuLoading::Describe(Type<MenuLoading>& t) {
    t.Name("MenuLoading").Base<Menu>();
    t.Field("vyrgames", &MenuLoading::vyrgames);
    t.Field("screenAustralia", &MenuLoading::screenAustralia);
}
void MenuChampionship::Describe(Type<MenuChampionship>& t) { t.Name("MenuChampionship").Base<Menu>(); }
void MenuUpgradeIndex::Describe(Type<MenuUpgradeIndex>& t) {
    t.Name("MenuUpgradeIndex").Base<Behaviour>();
    t.Field("index", &MenuUpgradeIndex::index);
}

}  // namespace game
