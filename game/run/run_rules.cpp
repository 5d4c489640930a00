#include "game/run/run_rules.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/core/error.h"
#include "engine/core/maths.h"
#include "game/data/records/level_asset.h"

using namespace engine;

namespace game {

using enum RunRules::Counts;
using enum RunRules::Start;

static constexpr int kLongestRace = 60;  // seconds: who takes longer has not finished

// ---- The career

RunRules Rules::Freestyle(const LevelAsset& level) {
    return {.counts = Tricks,
            .seconds = level.allowedTime,
            .overtime = true,
            .lightsAfter = 1.5f,
            .keepsDents = true,
            .replay = "Freestyle"};
}

RunRules Rules::Practice() { return {.counts = Tricks, .lightsAfter = 1.75f}; }

RunRules Rules::Drag(const LevelAsset& level, float arenaPower, bool sideBySide) {
    return {.counts = Time,
            .seconds = kLongestRace,
            .start = Told,
            .power = arenaPower * DragDifficulty::Get(level.oid),
            .bestParts = sideBySide,
            .keepsDents = true,
            .repair = false,
            .replay = sideBySide ? "SideBySide" : "Drag"};
}

// ---- Players' levels

RunRules Rules::PlayersLevel(std::string_view tag) {
    static const std::pair<std::string_view, RunRules> kModes[] = {
        {"FREEROAM", {.counts = Tricks, .start = AtOnce, .replay = "Freeroam"}},
        {"FREESTYLE", {.counts = Tricks, .seconds = 90, .overtime = true, .replay = "Freestyle"}},
        {"CHALLENGE", {.seconds = 30, .replay = "Challenge"}},
        {"RUMBLE", {.seconds = 240, .repair = false, .replay = "Rumble"}},
        {"FLOORISLAVA", {.counts = Time, .seconds = 120, .replay = "Floorislava"}},
        {"SCRIPTED", {.start = Told, .repair = false, .replay = "Scripted"}},
    };
    const auto mode = std::ranges::find(kModes, tag, &std::pair<std::string_view, RunRules>::first);
    if (mode == std::end(kModes)) throw ArgumentError("There are no rules for " + std::string(tag), "gamemodeTag");
    return mode->second;
}

RunRules Rules::Recording() { return {.start = AtOnce, .repair = false}; }

RunRules Rules::PlayersDrag(float difficulty) {
    constexpr float kGentlest = 0.85f, kHardest = 1.3f;
    return {.counts = Time,
            .seconds = kLongestRace,
            .start = Told,
            .power = Lerp(kGentlest, kHardest, (difficulty - 1) / 2),
            .repair = false,
            .replay = "Drag"};
}

RunRules Rules::TestDrive() { return {.counts = Tricks, .start = AtOnce, .repair = false}; }

RunRules Rules::DragMatch() { return {.counts = Time, .start = Told, .repair = false}; }
RunRules Rules::ScriptedMatch() { return {.start = Told, .repair = false}; }

RunRules Rules::Match(bool together) {
    return {.counts = Tricks, .seconds = together ? 120 : 60, .overtime = true, .start = Told, .repair = false};
}

RunRules Rules::FreeRoam() { return {.start = AtOnce, .repair = false}; }

// ---- Opponents that follow the player

static std::string Key(int level) { return fmt::format("DR_DIFF_{}", level); }
static void Change(int level, float by) {
    Preferences::Set(Key(level), std::clamp(DragDifficulty::Get(level) + by, 0.7f, 1.5f));
}

float DragDifficulty::Get(int level) { return Preferences::Float(Key(level), 1); }
void DragDifficulty::Win(int level) { Change(level, kStep); }
void DragDifficulty::Loss(int level) { Change(level, -kStep); }

}  // namespace game
