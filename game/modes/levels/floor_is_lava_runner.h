#pragma once

#include <array>

#include "game/modes/levels/game_mode_runner_base.h"

namespace game {

class UIPointToPoint;
enum class RestartTriggerBehaviour;

// From the start to the finish in time. Lava and restart areas send the truck back to its last checkpoint while the clock runs
// on. There is a star for finishing, one for a good time, and one for never being sent back. Once the lava covers that
// checkpoint, the run is lost.
class FloorIsLavaGameModeRunner final : public GameModeRunnerBase {
public:
    std::vector<PlayMode> GetPlayModes() const override;
    int Stars() const { return stars_; }

    void OnReady(Run&) override;
    void OnCountdown(Run&) override;
    void OnGo(Run&) override;
    std::optional<RunPlace::Pose> RespawnPlace(Run&) override;
    void OnRespawned(Run&) override;

    static void Describe(engine::Type<FloorIsLavaGameModeRunner>&);

private:
    const engine::Transform& StartPlace() const override;
    RunRules Rules() const override;
    Result Judge(Run&, End) override;
    std::array<LanguageKey, 3> Goals() const;  // each of them gives a star
    void OnTearDown() override;

    bool IsPlayer(const engine::Collider&) const;
    engine::Task<> SendBack(RestartTriggerBehaviour);
    const engine::Transform& BackTo() const;
    bool LavaCovers(const engine::Transform& place) const;  // on some courses the lava rises until it covers such places

    Ref<UIPointToPoint> display_;
    Ref<engine::Transform> checkpoint_;
    std::vector<engine::Subscription> triggers_;
    engine::Task<> sendingBack_;
    bool clean_ = true, swallowed_ = false;
    int stars_ = 0;
};

}  // namespace game
