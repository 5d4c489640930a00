// Gives tours with a backend a published level, and rivals on its boards.
//     seed level 5 "Quarter Mile"       whoever is signed in publishes that template of the editor
//     seed scores Drag Ben 9500 Cy 700  each signs up, posts their score on that board, and signs out
//     seeded play DRAGRACE              the level, in that mode
//     seeded board                      its leaderboards
//     seeded rating 4                   expects so many stars of it
#include "engine/assets/files.h"
#include "engine/core/tour.h"
#include "engine/render/image.h"
#include "game/data/store/trucks.h"
#include "game/modes/levels/game_mode_community_play.h"
#include "game/online/backend/account.h"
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

Task<> SeedLevel(Words words) {
    if (words.size() != 2) throw ArgumentError("Say the number of a template, and a name");
    const auto bytes = co_await FetchLevelBytes(LocalLevels::Templates().at(std::stoi(words[0]) - 1), true);
    const auto level = std::make_shared<PublishedLevel>();
    level->SetName(words[1]);
    level->Set("GameModeData", Parse::Map{{"DRAGRACE", 2}, {"FREESTYLE", 1}});
    level->thumbnailLocal = level->screenshotLocal = ReadImage(Files::Read("docs/truck.jpg").value());
    Parse::Map parameters = co_await level->GenerateLevelSaveParameters(SceneEditData::FromBytes(bytes.Value()), true);
    (co_await level->Save(std::move(parameters))).Throw();
    seededId = level->Id();
}

Task<> SeedScores(Words words) {
    if (words.size() % 2 == 0) throw ArgumentError("Say a board, then names and scores");
    const LevelPtr level = co_await Seeded();
    for (std::size_t at = 1; at < words.size(); at += 2) {
        co_await TourStep::Find("join")->run({words[at]});
        const int truck = Database::Trucks().at(at)->oid, horsepower = 900 + 25 * int(at);
        (co_await Leaderboards::PostCommunityLevelScore(level, std::stoi(words[at + 1]), horsepower, truck, words[0]))
            .Throw();
        co_await ParseAccountAPI::LogoutAsync(false);
    }
}

Task<> UseSeeded(Words words) {
    const LevelPtr level = co_await Seeded();
    if (words.size() == 2 && words[0] == "play") {
        co_await GameModeMachine::Instance()->ChangeModeAsync(std::make_shared<GameModeCommunityPlay>(level, words[1]));
    } else if (words.size() == 2 && words[0] == "rating") {
        if (level->Rating() != std::stof(words[1])) throw Error("It has " + std::to_string(level->Rating()));
    } else if (words == Words{"board"}) {
        LevelLeaderboardManager::Open(level);
    } else {
        throw ArgumentError("Say play and a mode, rating and stars, or board");
    }
}

const TourStep seedLevel{"seed level", &SeedLevel}, seedScores{"seed scores", &SeedScores}, seeded{"seeded", &UseSeeded};

}  // namespace
}  // namespace game
