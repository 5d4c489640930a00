#pragma once

#include "engine/core/event.h"
#include "engine/scene/scenes.h"
#include "game/shell/game_mode_base.h"

namespace game {

// Online play, from its menu through rooms and matches. Leaving the mode ends the session; a session that ends leads to a
// fresh one of these, and so back to the menu.
class GameModeMultiplayerMainMenu final : public GameModeBase {
public:
    GameModeMultiplayerMainMenu() : GameModeBase("GameModeMultiplayerMainMenu") {}

    MechanicalFailureScope FailureScope() const override { return MechanicalFailureScope::Multiplayer; }
    std::optional<bool> FailureRule() const override;
    engine::Task<> Open(GameModeMachine&) override;
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;
    void ManualUpdate(GameModeMachine&) override;

private:
    void CloseMenu();
    static bool IsNowhere();

    engine::Scene menu_;
    engine::Subscription roomOpened_, sessionOver_;
    double nowhere_ = 0;  // seconds in a session that has neither room nor match
};

}  // namespace game
