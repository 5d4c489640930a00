#include "game/run/scripts/hud_view.h"

#include "engine/assets/assets.h"
#include "game/driving/hud/drive_controls.h"
#include "game/editor/play_mode.h"
#include "game/framework/localization/language.h"
#include "game/run/scripts/mod_system.h"
#include "game/scripting/scene/mod_runtime.h"

using namespace engine;

namespace game {
namespace {

LanguageKey KeyOf(HudPhrase phrase) {
    switch (phrase) {
        case HudPhrase::RoundOf: return {"custom_mode_round_x_of_y", "Round {0} of {1}"};
        case HudPhrase::WinsRound: return {"custom_mode_wins_round", "{0} wins round {1}"};
        case HudPhrase::Draw: return {"custom_mode_draw", "Draw"};
        case HudPhrase::KnockedOut: return {"custom_mode_knocked_out", "{0} knocked out {1}"};
        case HudPhrase::IsOut: return {"custom_mode_is_out", "{0} is out"};
        default: return {};
    }
}

std::string WithNames(const IScriptParticipants& match, HudPhrase phrase, const Value& first, const Value& second) {
    const auto named = [&](const Value& value) {
        return value.To<SceneObject>() ? Value(match.Name(value.To<SceneObject>())) : value;
    };
    return ScriptHudView::Translate(phrase, named(first), named(second));
}

std::vector<ScriptHudSources::Standing> Standings(const IScriptParticipants& match) {
    std::multimap<int, Truck, std::greater<>> byPoints;  // a multimap keeps the order of equal points
    for (const Truck truck : match.All()) byPoints.emplace(match.Points(truck), truck);
    std::vector<ScriptHudSources::Standing> rows;
    for (const auto& [points, truck] : byPoints)
        rows.push_back({match.Name(truck), std::to_string(points), match.IsLocal(truck), match.IsEliminated(truck)});
    return rows;
}

}  // namespace

std::string ScriptHudView::Translate(HudPhrase phrase, const Value& first, const Value& second) {
    return phrase == HudPhrase::None ? "" : Language::GetTranslation(KeyOf(phrase).With(first, second));
}

ui::doc::PanelSettings& CreateScriptPanel(int sortingOrder) {
    ui::doc::PanelSettings& panel = Assets::Load<ui::doc::PanelSettings>("UI/mods/PanelSettings")->Copy();
    panel.order = float(sortingOrder);
    return panel;
}

ScriptHudView::ScriptHudView(const IScriptParticipants& match, HudLimits limits)
    : panel_(&CreateScriptPanel(SortingOrder)),
      surface_(*panel_),
      hud(surface_, EngineModClock::Instance(),
          {std::bind_front(&Standings, std::cref(match)), std::bind_front(&WithNames, std::cref(match)),
           &RuntimeEditorPlayMode::IsPlayModeActive},
          limits),
      match_(match) {}

ScriptHudView::~ScriptHudView() { Destroy(panel_.Get()); }

void ScriptHudView::Tick() {
    surface_.Tick();
    surface_.SetPaused(ModSystem::isOver || ModSystem::IsMenuOpen());
    hud.Layer().Class("fingers-drive", UIButtonDrive::FingersDrive());
    hud.Tick();
}

}  // namespace game
