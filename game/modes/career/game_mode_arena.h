#pragma once

#include "engine/core/event.h"
#include "game/shell/game_mode_base.h"

namespace game {

class InputiPhone;
class Level;
class UILightSimple;
class UITrick;
enum class PauseMenuAction;
struct LevelAsset;
struct TruckAsset;

enum class GameModeFreestyleState { None, StartingCameras, Freestyle, AddingScore, Finished, Screenshot };

// What freestyle and practice share: the player alone in an arena of the career. Two cameras show it to him, the lights
// count down, and he drives with the display of tricks. The pause menu leads out.
class GameModeArena : public GameModeBase, public IRespawnMode {
public:
    static inline GameModeFreestyleState State = GameModeFreestyleState::None;

    ~GameModeArena() override;

    bool HasInterstitial() const override { return true; }
    bool IsGameplayMode() const override { return true; }
    void Session() override { sessionVisit++; }
    engine::Task<> Open(GameModeMachine&) override;
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;
    void ManualUpdate(GameModeMachine&) override;

    void Respawn() override;
    bool CanReloadTruck() const override { return State == GameModeFreestyleState::Freestyle; }
    void OnTruckWillReload(CarController& old) override;
    void OnTruckReloaded(CarController& fresh) override;

protected:
    GameModeArena(std::string typeName, int level, bool keepsDamage);  // throws for a level that does not exist

    // In the order of a run. Who overrides one calls it too.
    virtual void LevelLoaded(Level&);
    virtual void TruckLoaded(CarController&);
    void VersusCameraOne();
    virtual void BeginFreestyle();  // the look round is over, or was skipped
    virtual void StartFreestyle();  // the lights are green

    // What the pause menu offers.
    virtual std::shared_ptr<GameModeBase> Restarted() const = 0;
    virtual void EndRun() = 0;

    const LevelAsset& levelAsset;
    TruckAsset& player;
    engine::Ref<CarController> controller;
    std::shared_ptr<InputiPhone> iphone;
    engine::Ref<UITrick> trick;
    engine::Ref<UILightSimple> lights;

private:
    void CreateDisplays();
    void Pan(std::size_t pan, float delay, void (GameModeArena::*then)());
    void VersusCameraTwo();
    void InputPauseDelegate(PauseMenuAction);
    void Screenshot();

    const bool keepsDamage;  // the truck comes with its dents, and takes the new ones home
    engine::Ref<Level> loadedLevel;
    engine::Subscription pauseTapped;
    bool reloadTCS = false, reloadAllowInput = false;
};

}  // namespace game
