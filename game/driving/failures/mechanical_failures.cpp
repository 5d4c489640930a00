#include "game/driving/failures/mechanical_failures.h"

#include <array>
#include <optional>

#include "game/data/store/settings.h"
#include "game/shell/game_mode_machine.h"

namespace game {

using Database::SystemPropertyEnum;

static std::array<std::optional<bool>, 4> s_cache;  // one for each scope

static SystemPropertyEnum PropertyFor(MechanicalFailureScope scope) {
    switch (scope) {
        case MechanicalFailureScope::Multiplayer: return SystemPropertyEnum::MechanicalFailuresMultiplayer;
        case MechanicalFailureScope::Championship: return SystemPropertyEnum::MechanicalFailuresChampionship;
        case MechanicalFailureScope::Leagues: return SystemPropertyEnum::MechanicalFailuresLeagues;
        case MechanicalFailureScope::SinglePlayer: break;
    }
    return SystemPropertyEnum::MechanicalFailuresSinglePlayer;
}

bool MechanicalFailures::Enabled(MechanicalFailureScope scope) {
    std::optional<bool>& cached = s_cache[std::size_t(scope)];
    if (!cached) {
        const auto stored = Database::GetSystemProperty(PropertyFor(scope));
        if (!stored) return false;  // the store is closed: ask again later
        cached = stored->valBool;
    }
    return *cached;
}

void MechanicalFailures::SetEnabled(MechanicalFailureScope scope, bool value) {
    std::optional<bool>& cached = s_cache[std::size_t(scope)];
    if (cached == value) return;
    cached = value;
    Database::SetSystemProperty(PropertyFor(scope), value);
}

static const GameModeBase* Mode() {
    const GameModeMachine* machine = GameModeMachine::Instance();
    return machine ? machine->mode.get() : nullptr;
}

MechanicalFailureScope MechanicalFailures::CurrentScope() {
    return Mode() ? Mode()->FailureScope() : MechanicalFailureScope::SinglePlayer;
}

bool MechanicalFailures::ActiveForLocalPlayer() {
    const auto rule = Mode() ? Mode()->FailureRule() : std::nullopt;
    return rule ? *rule : Enabled(CurrentScope());
}

}  // namespace game
