#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "game/data/records/championship.h"
#include "game/modes/career/freestyle_ranking.h"
#include "game/modes/career/game_mode_arena.h"

namespace game {

class UIEndScreen;

// Scores tricks in an arena until its time is over, against eleven others whose scores are drawn by lot. Then a photo, the
// results with the cash, and on to the garage. The camera's flight over the arena is shown even if `cameraPan` is false.
class GameModeFreestyle final : public GameModeArena {
public:
    GameModeFreestyle(int level, bool allowUnlocking, bool firstEvent);
    // For an event of a championship that is under way
    GameModeFreestyle(int level, ChampionshipResults, bool allowUnlocking);

    MechanicalFailureScope FailureScope() const override;
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;
    void ManualUpdate(GameModeMachine&) override;

    void OnCountdown(Run&) override;
    void OnGo(Run&) override;
    void OnOver(Run&, End) override;
    PauseLoss WouldLose(Run&, PauseMenuAction) override;

private:
    RunRules Rules() const override { return Rules::Freestyle(levelAsset_); }
    std::shared_ptr<GameModeBase> Restarted() const override;
    void OnLevel(Level&) override;

    FreestyleRanking Settle(Run&, bool forfeit);
    void ShowResults(const FreestyleRanking&);
    void Record(const FreestyleRanking&);
    void Continue();

    std::optional<ChampionshipResults> championshipResults_;
    std::vector<TruckAsset*> competitors_;  // the player's truck is among them
    const bool allowUnlocking_, firstEvent_ = false;
    enum class Results { None, Shown, Left } results_ = Results::None;
    bool resultsBefore_ = false;  // whether results were shown in the last frame
    std::optional<int> levelUnlocked_;

    engine::Ref<UIEndScreen> endScreen_;
};

}  // namespace game
