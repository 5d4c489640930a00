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
        : name(std::move(name)), score(std::move(score)), replayUrl(std::move(replayUrl)), levelScore(levelScore) {}

    const std::string name, score, replayUrl;
    const int levelScore;
    engine::Promise<Response<ReplayRecording::Shared>> Download();  // only the first call downloads it, unless that fails

private:
    std::optional<engine::Promise<Response<ReplayRecording::Shared>>> download_;
    std::shared_ptr<bool> failed_ = std::make_shared<bool>(false);
};

using Ladder = std::shared_ptr<const ScoreDistribution>;

// The leader of a league; elsewhere the best other player who has left a replay. Null: there is none.
engine::Promise<Response<std::shared_ptr<Rival>>> FindRivalAsync(const Course&);
engine::Promise<Response<Ladder>> FindLadderAsync(const Course&);  // null: nobody has a score yet
void Prefetch(const Course&);                                      // loads the rival, the ladder and the replay in advance
void ForgetRival(const Course&);  // forgets the rival and the ladder, since somebody has a new score

}  // namespace game::Rivals
