#pragma once

#include <optional>

#include "game/levels/racingline/racing_line_data.h"
#include "game/modes/levels/game_mode_runner_base.h"

namespace game {

class UIDrag;

// The player takes one lane, and the computer the other, if that has a line. Without parameters the lane is drawn.
class DragRaceGameModeRunner final : public GameModeRunnerBase {
public:
    std::vector<PlayMode> GetPlayModes() const override;  // one for each lane
    std::string RecordedMode() const override { return "Drag"; }
    void Respawn() override;
    bool CanReloadTruck() const override { return false; }  // the referee follows this one

    // Seconds, once that truck has finished. The player's has his penalties in it.
    std::optional<float> playerTime, opponentTime;

    void OnPhysics() override;
    static void Describe(engine::Type<DragRaceGameModeRunner>&);

private:
    const engine::Transform& StartPlace() const override { return lane_->GetTransform(); }
    bool IsRace() const override { return true; }
    void OnInitialize() override;
    void OnSetUp() override;
    void OnGo() override;
    void OnRecording() override;
    void OnRun() override;
    void OnTearDown() override;

    void AddOpponent(RacingLineData& lane);
    void OnPlayerGate(const TrackNode&);
    void OnPropHit(const engine::Body&);
    void Judge();

    Ref<RacingLineData> lane_;
    Ref<CarController> opponent_;
    Ref<UIDrag> display_;
    std::vector<const engine::Body*> propsHit_;
    double nextLead_ = 0;
};

}  // namespace game
