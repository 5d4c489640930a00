#include "game/run/scripts/events.h"

#include <algorithm>
#include <string_view>

namespace game {

std::size_t ScriptEvent::ParameterCount() const {
    const std::string_view all(parameters);
    return all.empty() ? 0 : 1 + std::size_t(std::ranges::count(all, ','));
}

std::span<const ScriptEvent> ScriptEvents() {
    static constexpr ScriptEvent kAll[]{
        {"Game Mode", "OnModeStart", "", "All trucks stand, and nobody can drive yet. A mode starts its rounds here."},
        {"Game Mode", "OnGo", "", "A countdown is over: the trucks may drive."},
        {"Game Mode", "OnTick", "", "Ten times a second, while trucks may drive."},
        {"Game Mode", "OnSecond", "", "Each second, while trucks may drive."},
        {"Game Mode", "OnRoundStart", "int round", "A round of Match.Play begins. The first is 1."},
        {"Game Mode", "OnRoundEnd", "SceneObject winner", "A round of Match.Play is over. Nobody won: the winner is null."},
        {"Game Mode", "OnTimerEnd", "",
         "The time of the round is up. Without this method the leader wins it; if several lead, it is a draw."},
        {"Game Mode", "OnTruckHit", "SceneObject truck, SceneObject other, float impact",
         "The other truck hit this one, at so many metres a second. Both hear of a crash, so it is called twice."},
        {"Game Mode", "OnTruckWrecked", "SceneObject truck", "The truck can take no more."},
        {"Game Mode", "OnTruckEliminated", "SceneObject truck", "Match.Eliminate has put the truck out."},
        {"Game Mode", "OnModeEnd", "", "The match is over."},
        {"Game State", "OnCheckpoint", "SceneObject truck, int index", "The truck has passed a checkpoint of the course."},
        {"Game State", "OnFinish", "SceneObject truck, bool won",
         "The truck has passed the finish. Only the first has won."},
        {"Game State", "OnRespawn", "SceneObject truck", "The truck was put back on its wheels."},
        {"Tricks", "OnTrickStarted", "SceneObject truck, string trick, int multiplier", "A trick begins to count."},
        {"Tricks", "OnComboLanded", "SceneObject truck, int multiplier, int score",
         "Tricks in a row were landed, and score."},
        {"Tricks", "OnComboFailed", "SceneObject truck", "Tricks in a row were lost."},
        {"Tricks", "OnOvertime", "SceneObject truck", "The time is up, and the truck still collects tricks."},
        {"Spawn", "OnTruckSpawned", "SceneObject truck", "A truck has come. Before OnModeStart, once for each."},
        {"Spawn", "OnTruckDespawned", "SceneObject truck", "A truck is about to go."},
        {"Engine", "Start", "", "Once, before everything else. The settings have their values."},
        {"Engine", "FixedUpdate", "", "Each step of the physics."},
        {"Engine", "LateUpdate", "", "Each frame, after Update of all scripts."},
        {"Engine", "OnDestroy", "", "The script ends: after OnModeEnd, or when its code was changed."},
        {"Engine", "Update", "", "Each frame, also before and after the match. OnTick is enough for rules."},
    };
    return kAll;
}

}  // namespace game
