#pragma once

#include <optional>

#include "game/framework/localization/language_key.h"
#include "game/replay/recording/replay_recording.h"
#include "game/screens/levels/leaderboards/board_rows.h"
#include "game/screens/levels/results/level_objectives.h"
#include "game/shell/prizes.h"

namespace game {

// A run on a published level, with its results.
struct LevelRun {
    std::shared_ptr<PublishedLevel> level;
    std::string gamemodeTag;
    std::optional<int> newScore;  // points, or milliseconds. Nothing: the run was forfeited
    int truckoid = 0, horsepower = 0, bestCombo = 0;
    Prize rewards = {};
    LanguageKey title = {}, details = {};  // describe how the run went, in words of its game mode
    std::vector<LevelObjective> objectives = {};
    ReplayRecording::Shared recording = {};  // null: there is none. The session forgets it when the player drives again

    std::string Board() const { return BoardOfMode(gamemodeTag); }
};

// What a run changes in the player's records.
struct RunVerdict {
    int bestScore = 0;  // the best score after this run; 0: there is none, or it isn't known
    bool isNewRecord = false;
    bool mayBeRecord = false;  // true also if the old record isn't known, since the server keeps the better one
};
// `record`: 0 where there is none; nothing where it could not be fetched.
RunVerdict JudgeRun(std::optional<int> newScore, std::optional<int> record, bool lowerIsBetter);

struct RunStanding {
    RunVerdict verdict;
    // Rows around the player's place, with their own row. Nothing: they could not be fetched
    std::optional<BoardRows> neighbours;
    int userRank = -1;
};

// Asks the server where the run stands. For a player who is signed in it also begins to post it, if it is worth that.
engine::Task<RunStanding> RankAndPost(LevelRun);

}  // namespace game
