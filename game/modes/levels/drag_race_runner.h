#pragma once

#include "game/data/records/level_asset.h"
#include "game/levels/racingline/racing_line_data.h"
#include "game/modes/levels/drag_screens.h"
#include "game/modes/levels/game_mode_runner_base.h"
#include "game/run/drag/knockout.h"

namespace game {

// A drag event on the two lanes of a level, as in the career: a race to qualify among twelve, then a knockout of eight.
// Without parameters, the lane is the one that the player has chosen in the mode's options, which may leave it to chance.
class DragRaceGameModeRunner final : public GameModeRunnerBase, public Knockout::Host {
public:
    std::vector<PlayMode> GetPlayModes() const override;  // one mode for each lane
    const Heat* CurrentHeat() const { return knockout_ && knockout_->heat ? &*knockout_->heat : nullptr; }

    void OnUpdate() override;
    void OnPhysics() override;
    PauseLoss WouldLose(Run&, PauseMenuAction) override;
    static void Describe(engine::Type<DragRaceGameModeRunner>&);

private:
    const engine::Transform& StartPlace() const override { return lane_->GetTransform(); }
    RunRules Rules() const override;
    const Run* CurrentRun() const override { return CurrentHeat() ? &CurrentHeat()->Race() : nullptr; }
    void OnInitialize() override;
    void Begin(bool showLevel) override;
    bool HasScored() const override;
    bool HasResult(const Run&) const override;
    void GiveUp(Run&) override { knockout_->heat->GiveUp(); }
    Result Judge(Run&, End) override;
    void OnTearDown() override;
    engine::Task<> Play(bool showLevel);
    Result JudgeEvent() const;

    engine::Task<> ResetLevel() override;
    Heat::Setting NextHeat(const Fixture::Pair&, bool look) override;
    void Go(Heat&);
    engine::Task<bool> ShowHeat(Heat&, bool mayRetry) override;
    engine::Task<> ShowQualifying(const Fixture&) override;
    engine::Task<> ShowBracket() override;
    void OnRoundClosed(const Fixture&) override;
    void OnJudged(bool goesOn) override;
    void OnDecided(const Fixture&) override;

    Ref<RacingLineData> lane_;
    LevelAsset level_;  // describes the level like an arena of the career, from its lane
    std::shared_ptr<Knockout> knockout_;
    std::vector<std::vector<int>> rounds_;  // who has come into each, from the quarter final on
    double driven_ = 0;                     // seconds that all races before the present one took
    std::function<void()> showResult_;
    engine::Task<> playing_;
};

}  // namespace game
