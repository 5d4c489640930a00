#pragma once

#include <optional>

#include "game/run/run.h"

namespace game {

class Level;

// What freestyle and practice share: one run, alone in an arena of the career. The pause menu leads out.
class GameModeArena : public GameModeBase, public IRunMode {
public:
    bool IsGameplayMode() const override { return true; }
    void Session() override { sessionVisit++; }
    engine::Task<> Open(GameModeMachine&) override;
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;
    void ManualUpdate(GameModeMachine&) override;

    void OnGo(Run&) override;
    void OnMenu(Run&, PauseMenuAction) override;
    PauseLoss WouldLose(Run&, PauseMenuAction) override;

    std::optional<Run> run;

protected:
    GameModeArena(std::string typeName, int level);  // throws for a level that does not exist

    virtual RunRules Rules() const = 0;
    virtual std::shared_ptr<GameModeBase> Restarted() const = 0;  // the mode that starts when the player chooses to restart
    virtual void OnLevel(Level&) {}

    const LevelAsset& levelAsset_;
    TruckAsset& player_;
};

}  // namespace game
