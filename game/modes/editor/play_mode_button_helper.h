#pragma once

#include "engine/scene/behaviour.h"
#include "game/framework/core/token_bucket.h"
#include "game/modes/levels/game_mode_runner_base.h"

namespace game {

// Starts a test drive in one of the level's game modes, and returns to editing when that ends.
class PlayModeButtonHelper final : public engine::Behaviour {
public:
    void OpenGameModePopup();  // asks only if there is a choice
    void Play(GameModeRunnerBase&, const GameModeRunnerBase::PlayMode&);

    void OnAwake() override;
    void OnDestroy() override { cameraEditToken_.Dispose(); }

    static void Describe(engine::Type<PlayModeButtonHelper>&);

private:
    void OnPlayStateChanged(bool playing);

    engine::Ref<GameModeRunnerBase> currentMode_;
    std::string lastDriven_;
    TokenBucket::Token cameraEditToken_;
    engine::Subscription ended_, restarted_;
};

}  // namespace game
