#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/core/task.h"
#include "game/online/levels/boards/score_distribution.h"
#include "game/replay/recording/replay_recording.h"

// Whom a player is up against on a level of the community. All who ask within a while share one answer, unless it failed.
namespace game::Rivals {

inline constexpr int BoardRows = 10;
inline constexpr double BoardTimeout = 20, RivalLifetime = 300;  // real seconds

struct Course {
    std::optional<std::string> league;
    std::string level, mode;

    auto operator<=>(const Course&) const = default;
};

class Rival {
public:
    Rival(std::string name, std::string score, std::string replayUrl, int levelScore)
        : Name(std::move(name)), Score(std::move(score)), ReplayUrl(std::move(replayUrl)), LevelScore(levelScore) {}

    const std::string Name, Score, ReplayUrl;
    const int LevelScore;
    engine::Promise<Response<ReplayRecording::Shared>> Download();  // only the first call does

private:
    std::optional<engine::Promise<Response<ReplayRecording::Shared>>> _download;
};

using Ladder = std::shared_ptr<const KRB::OnlineLevelStore::ScoreDistribution>;

// The leader of a league; elsewhere the best other player who has left a replay. Null: there is none.
engine::Promise<Response<std::shared_ptr<Rival>>> FindRivalAsync(const Course&);
engine::Promise<Response<Ladder>> FindLadderAsync(const Course&);  // null: nobody has a score yet
void Prefetch(const Course&);                                      // both, and the replay
void ForgetRival(const Course&);

}  // namespace game::Rivals
