#pragma once

#include "game/modes/levels/game_mode_community_play.h"
#include "game/screens/leagues/league_run.h"

namespace game {

// Plays one event of a league. Afterwards the league opens again, unless the player goes on to the next event or asks for the
// main menu.
class GameModeCommunityLeague final : public GameModeCommunityPlay {
public:
    // Facts about the league that a runner needs.
    struct Facts final : GameModeRunnerBase::IGameModeRunnerParameters {
        std::shared_ptr<const LeagueRun> run;
    };

    explicit GameModeCommunityLeague(std::shared_ptr<const LeagueRun>);
    MechanicalFailureScope FailureScope() const override { return MechanicalFailureScope::Leagues; }
    std::optional<bool> FailureRule() const override;
    engine::Task<> Open(GameModeMachine&) override;
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;

private:
    void OnRunEnded(GameModeRunnerBase::CloseMode) override;

    std::shared_ptr<const LeagueRun> run_;
};

}  // namespace game
