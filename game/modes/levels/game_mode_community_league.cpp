#include "game/modes/levels/game_mode_community_league.h"

#include "game/replay/session/replay_session.h"
#include "game/screens/leagues/level_group_browser.h"
#include "game/screens/leagues/level_group_browser_menu.h"
#include "game/screens/leagues/level_group_detail_menu.h"
#include "game/shell/go_to.h"

using namespace engine;

namespace game {

static const GoTo::Leads kLeague{GoTo::LeagueEvent, [](std::shared_ptr<const LeagueRun> run) {
                                     return std::make_shared<GameModeCommunityLeague>(std::move(run));
                                 }};

static GameModeRunnerBase::Parameters FactsOf(std::shared_ptr<const LeagueRun> run) {
    auto facts = std::make_shared<GameModeCommunityLeague::Facts>();
    facts->run = std::move(run);
    return facts;
}

GameModeCommunityLeague::GameModeCommunityLeague(std::shared_ptr<const LeagueRun> run)
    : GameModeCommunityPlay(run->Current().Level(), run->Current().mode, FactsOf(run),
                            run->Current().revision->Id().empty() ? nullptr : run->Current().revision),
      run_(std::move(run)) {}

std::optional<bool> GameModeCommunityLeague::FailureRule() const {
    return run_->league ? std::optional(run_->league->mechanicalFailuresEnabled) : std::nullopt;
}

Task<> GameModeCommunityLeague::Open(GameModeMachine& machine) {
    if (!run_->isTest) ReplaySession::league = run_->league;
    co_await GameModeCommunityPlay::Open(machine);
}

Task<> GameModeCommunityLeague::Close(GameModeMachine& machine, std::shared_ptr<GameModeBase> next) {
    ReplaySession::league.reset();
    co_await GameModeCommunityPlay::Close(machine, std::move(next));
}

void GameModeCommunityLeague::OnRunEnded(GameModeRunnerBase::CloseMode how) {
    if (how == GameModeRunnerBase::CloseMode::Restart) return;
    if (run_->isTest) LevelGroupDetailMenu::pendingDraft = run_;
    else if (run_->IsCourse() && how != GameModeRunnerBase::CloseMode::MainMenu) LevelGroupBrowser::ReopenAfter(*run_);
    else if (how != GameModeRunnerBase::CloseMode::MainMenu) LevelGroupBrowserMenu::pendingLeague = run_->league;
    GoTo::MainMenu();
}

}  // namespace game
