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
    RunPlace::Pose SpawnPose(int index, int count) const;  // several stand in a ring, and face its middle

    void OnReady(Run&) override;
    void OnCountdown(Run&) override;
    void OnGo(Run&) override;
    void OnRun(Run&) override;
    void OnRespawned(Run&) override;
    void OnLateUpdate() override;

    static void Describe(engine::Type<ScriptedGameModeRunner>&);

private:
    const engine::Transform& StartPlace() const override;
    std::vector<RunPlace::Opponent> OpponentPlaces() const override;
    bool IsMatchHost() const override { return true; }
    void OnInitialize() override;
    Result Judge(Run&, End) override;
    void OnTearDown() override;

    ScriptEntryPtr entry_;
    std::unique_ptr<ScriptedMatch> match_;
    Ref<engine::SceneObject> winner_;
    bool modeStarted_ = false;
};

}  // namespace game
