#pragma once

#include "game/modes/levels/game_mode_runner_base.h"
#include "game/modes/levels/scripted/entry_list.h"
#include "game/modes/levels/scripted/scripted_match.h"

namespace game {

// Plays one of the level's scripted modes. All trucks stand still until the script counts down.
class ScriptedGameModeRunner final : public GameModeRunnerBase {
public:
    std::vector<PlayMode> GetPlayModes() const override;
    PlayMode PlayModeFor(const ScriptEntry&) const;
    ScriptedMatch::Pose SpawnPose(int index, int count) const;  // several stand in a ring, and face its middle

    void Respawn() override;
    bool CanReloadTruck() const override { return false; }  // scripts know it by its object
    void OnLateUpdate() override;
    void OnDestroy() override { OnTearDown(); }

    static void Describe(engine::Type<ScriptedGameModeRunner>&);

private:
    const engine::Transform& StartPlace() const override;
    bool HasStartLights() const override { return false; }
    bool IsMatchHost() const override { return true; }
    void OnInitialize() override;
    void OnSetUp() override;
    void OnGo() override;
    void OnRun() override;
    void OnTearDown() override;

    void AddOpponents();
    void OnMatchEnded(engine::SceneObject* winner);

    ScriptEntryPtr entry_;
    std::unique_ptr<ScriptedMatch> match_;
    bool modeStarted_ = false;
};

}  // namespace game
