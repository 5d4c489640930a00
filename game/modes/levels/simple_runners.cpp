#include "game/modes/levels/simple_runners.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/composite_format.h"
#include "game/levels/gamemodes/simple_modes.h"
#include "game/levels/objects/course/mode_options.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

const Transform& FreeroamGameModeRunner::StartPlace() const { return *Get<FreeroamData>()->spawn; }

void FreeroamGameModeRunner::OnReady(Run& run) {
    const ModeOptionsData* const chosen = ModeOptionsCache::GetPersistentData(GamemodeTag());
    run.Truck().damageController->wheelDamageEnabled = chosen && chosen->GetProperty("FreeroamModeOptionOne", false);
}

void FreeroamGameModeRunner::Describe(Type<FreeroamGameModeRunner>& t) {
    t.Name("KRB.RuntimeEditor.FreeroamGameModeRunner").Base<GameModeRunnerBase>();
}

const Transform& FreestyleGameModeRunner::StartPlace() const { return *Get<FreestyleData>()->spawns.front(); }

GameModeRunnerBase::Result FreestyleGameModeRunner::Judge(Run& run, End) {
    const int points = run.Truck().trickController->total;
    return {{"run_time_up", "TIME UP"},
            LanguageKey("run_freestyle_result", "You scored {0} points.").With(FormatNumber(points, "N0")),
            points};
}

float FreestyleGameModeRunner::PointsSoFar(const Run& run) const { return float(run.Truck().trickController->total); }

// A running combo isn't banked, since the truck may be about to land on its roof.
PauseLoss FreestyleGameModeRunner::WouldLose(Run& run, PauseMenuAction action) {
    if (!HasResult(run)) return {};
    const TrickMachine& tricks = *run.Truck().trickController;
    const int64_t combo = int64_t(tricks.score) * tricks.multiplier;
    if (combo < 1) return GameModeRunnerBase::WouldLose(run, action);
    return {.question = LanguageKey("run_lose_combo",
                                    "End this run? You lose the {0} points of the combo that you haven't landed yet.")
                            .With(FormatNumber(combo, "N0"))};
}

void FreestyleGameModeRunner::Describe(Type<FreestyleGameModeRunner>& t) {
    t.Name("KRB.RuntimeEditor.FreestyleGameModeRunner").Base<GameModeRunnerBase>();
}

}  // namespace game
