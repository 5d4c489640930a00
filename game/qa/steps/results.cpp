// Gives tours with a backend a published level, and rivals on its boards.
//     seed level 5 "Quarter Mile"       whoever is signed in opens that template in the editor, and publishes what it saves
//     seed level 5 "Quarter Mile" FREESTYLE     and switches on that mode, too. Templates offer free roam and one other
//     seed level 5 "Quarter Mile" 7     with what chance builds there: see BuildByChance
//     seed scores Drag Ben 9500 Cy 700  each signs up, posts their score on that board, and signs out
//     seed records 28                   so many players sign up, each with records in events of free roam, and a win
//     seeded play DRAGRACE              the level, in that mode
//     seeded play each                  in each mode that it offers: drives off, ends the run, and watches its replay
//     seeded board                      its leaderboards
//     seeded rating 4                   expects so many stars of it
#include <fmt/format.h>

#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/render/image.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "game/data/store/trucks.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/modes/editor/game_mode_level_editor.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/modes/levels/game_mode_community_play.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/online/backend/account.h"
#include "game/online/worlds/event_leaderboard.h"
#include "game/qa/driving/player_truck.h"
#include "game/qa/levels/chance_builder.h"
#include "game/replay/session/replay_session.h"
#include "game/screens/levels/leaderboards/level_leaderboard_manager.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

std::string seededId;

Task<LevelPtr> Seeded() {
    const auto level = co_await PublishedLevel::GetById(seededId);
    level.Throw();
    co_return level.Value();
}

void SwitchOn(const std::string& tag) {
    auto& modes = *Find::First<GameModesData>(Inactive::Include);
    const auto available = modes.AvailableModes();
    const auto mode = std::ranges::find(available, tag, &GameModeData::GamemodeTag);
    if (mode == available.end()) throw ArgumentError("The editor has no mode " + tag);
    modes.Show(**mode);
}

Task<> SeedLevel(Words words) {
    if (words.size() < 2 || words.size() > 3) throw ArgumentError("Say the number of a template, and a name");
    GameModeMachine& modes = *GameModeMachine::Instance();
    do
        co_await modes.ChangeModeAsync(
            std::make_shared<GameModeLevelEditor>(LocalLevels::Templates().at(std::stoi(words[0]) - 1)));
    while (!GameModeMachine::IsIn("GameModeLevelEditor"));  // who has just signed in may get the menu anew instead
    if (words.size() == 3) {
        if (const int seed = std::atoi(words[2].c_str())) co_await BuildByChance(unsigned(seed));
        else SwitchOn(words[2]);
    }
    const auto level = std::make_shared<PublishedLevel>();
    level->SetName(words[1]);
    SceneEditorSaveDataHelper::DescribeModesIn(*level);
    const SceneEditData built{SavedEntityCollection::CreateDataFromSceneObjects()};
    level->thumbnailLocal = level->screenshotLocal = ReadImage(Files::Read("docs/truck.jpg").value());
    Parse::Map parameters = co_await level->GenerateLevelSaveParameters(SceneEditData::FromBytes(built.ToBytes()), true);
    (co_await level->Save(std::move(parameters))).Throw();
    seededId = level->Id();
    co_await modes.ChangeModeAsync(std::make_shared<GameModeMainMenu>());
}

Task<> SeedScores(Words words) {
    if (words.size() % 2 == 0) throw ArgumentError("Say a board, then names and scores");
    const LevelPtr level = co_await Seeded();
    for (std::size_t at = 1; at < words.size(); at += 2) {
        co_await TourStep::Find("join")->run({words[at]});
        const int truck = Database::Trucks().at(at)->oid, horsepower = 900 + 25 * int(at);
        (co_await Leaderboards::PostCommunityLevelScore(level, std::stoi(words[at + 1]), horsepower, truck, words[0]))
            .Throw();
        co_await ParseAccountAPI::LogoutAsync();
    }
}

Task<> SeedRecords(Words words) {
    for (int player = 1; player <= std::stoi(words.at(0)); player++) {
        co_await TourStep::Find("join")->run({fmt::format("MudLoverOfTheWest{:03}", player)});  // no name may be longer
        for (const char* event : {"BestScore2Min", "HighestJump2Min", "LongestJump2Min", "LongestCombo2Min"})
            co_await FreeroamEventLeaderboard::PostRecordAsync(event, 1234 * player);
        co_await FreeroamEventLeaderboard::PostEventWinAsync("Tag");
        co_await ParseAccountAPI::LogoutAsync();
    }
}

GameModeRunnerBase* Runner() {
    for (GameModeRunnerBase* runner : GameModeRunnerBase::All())
        if (runner->CurrentPhase() != Run::Phase::Idle) return runner;
    return nullptr;
}

Task<> PlayIn(LevelPtr level, std::string mode) {
    constexpr double kLimit = 60, kDrive = 6;  // seconds of the game
    constexpr float kLeast = 4;                // metres
    Log::Info("[seeded] " + level->Name() + " as " + mode);
    co_await GameModeMachine::Instance()->ChangeModeAsync(std::make_shared<GameModeCommunityPlay>(level, mode));
    const auto step = [](const char* name, std::vector<std::string> words) { return TourStep::Find(name)->run(words); };
    for (const double from = Time::Now(); !Runner() || Runner()->CurrentPhase() != Run::Phase::Running;) {
        if (Time::Now() - from > kLimit) throw Error(mode + " doesn't begin");
        co_await step("tap", {"600", "400"});  // skips the look around the level
        co_await step("wait", {"1"});
    }
    const Vec3 start = PlayerTruck().GetTransform().Position();
    co_await step("press", {"throttle"});
    float gone = 0;
    for (const double from = Time::Now(); Time::Now() - from < kDrive; co_await NextFrame())
        gone = std::max(gone, Distance(PlayerTruck().GetTransform().Position(), start));
    co_await step("picture", {mode.substr(0, mode.find(':')) + ".png"});
    co_await step("release", {"throttle"});
    if (gone < kLeast) {  // stuck at a wall that somebody built there: tries to reverse
        co_await step("press", {"DownArrow"});
        for (const double from = Time::Now(); Time::Now() - from < kDrive; co_await NextFrame())
            gone = std::max(gone, Distance(PlayerTruck().GetTransform().Position(), start));
        co_await step("release", {"DownArrow"});
    }
    if (gone < kLeast) throw Error(mode + ": the truck doesn't get away from its start");
    co_await step("press", {"pause"});
    co_await step("release", {"pause"});
    co_await step("wait", {"0.5"});
    co_await step("click", {"END RUN"});
    co_await step("wait", {"1"});
    co_await step("picture", {mode.substr(0, mode.find(':')) + "_over.png"});
    if (!Runner()) co_return;  // free roam has no result
    if (!ReplaySession::LastRecording()) throw Error(mode + " leaves no recording");
    if (mode == "DRAGRACE") co_return;  // a drag race shows its bracket first
    co_await step("click", {"watch-btn"});
    co_await step("click", {"prompt-blank-btn"});
    co_await step("wait", {"2"});
    co_await step("picture", {mode.substr(0, mode.find(':')) + "_replay.png"});
}

Task<> UseSeeded(Words words) {
    const LevelPtr level = co_await Seeded();
    if (words == Words{"play", "each"}) {
        for (const std::string& mode : LocalLevels::ModesOf(*level)) co_await PlayIn(level, mode);
        co_await GameModeMachine::Instance()->ChangeModeAsync(std::make_shared<GameModeMainMenu>());
    } else if (words.size() == 2 && words[0] == "play") {
        co_await GameModeMachine::Instance()->ChangeModeAsync(std::make_shared<GameModeCommunityPlay>(level, words[1]));
    } else if (words.size() == 2 && words[0] == "rating") {
        if (level->Rating() != std::stof(words[1])) throw Error("It has " + std::to_string(level->Rating()));
    } else if (words == Words{"board"}) {
        LevelLeaderboardManager::Open(level);
    } else {
        throw ArgumentError("Say play and a mode or each, rating and stars, or board");
    }
}

const TourStep seedLevel{"seed level", &SeedLevel}, seedScores{"seed scores", &SeedScores},
    seedRecords{"seed records", &SeedRecords}, seeded{"seeded", &UseSeeded};

}  // namespace
}  // namespace game
