#pragma once

#include "game/levels/racingline/racing_line_data.h"
#include "game/modes/levels/game_mode_runner_base.h"

namespace engine::ui::doc {
class Document;
}

namespace game {

// Lets a level's maker draw the line of a lane by driving it. It ends with the button on its display; to leave in any other
// way keeps the line that the lane had.
class EditTrackModeRunner final : public GameModeRunnerBase {
public:
    Ref<GameModeData> mode;  // the game mode that the lanes belong to
    Ref<engine::ui::doc::Document> display;

    void RecordTrack(RacingLineData& lane);

    GameModeData& Mode() const override { return *mode; }
    std::vector<PlayMode> GetPlayModes() const override { return {}; }

    void OnGo(Run&) override;
    void OnRun(Run&) override;
    PauseLoss WouldLose(Run&, PauseMenuAction) override;

    static void Describe(engine::Type<EditTrackModeRunner>&);

private:
    const engine::Transform& StartPlace() const override { return lane_->GetTransform(); }
    RunRules Rules() const override { return Rules::Recording(); }
    void OnTearDown() override;

    Ref<RacingLineData> lane_;
    engine::Subscription finishClicked_;
    int shownDistance_ = -1;
    bool finishWanted_ = false;
    double pausedAt_ = 0;  // Time::Unscaled, when the game last stood still
};

}  // namespace game
