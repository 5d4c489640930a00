#pragma once

#include <vector>

#include "engine/core/event.h"
#include "game/levels/career/freestyle_ranking.h"
#include "game/shell/game_mode_base.h"

namespace game {

class InputiPhone;
class Level;
class UIEndPosition;
class UIEndScreen;
class UILightSimple;
class UITimerCountDown;
class UITrick;
enum class PauseMenuAction;
enum class UITimerEventEnum;
struct LevelAsset;
struct TruckAsset;

enum class GameModeFreestyleState { None, StartingCameras, Freestyle, AddingScore, Finished, Screenshot };

// Scores tricks in an arena until its time is over, against eleven others who are judged by lot.
class GameModeFreestyle final : public GameModeBase, public IRespawnMode {
public:
    GameModeFreestyle(int level, bool cameraPan, bool allowUnlocking, bool firstEvent);

    static inline GameModeFreestyleState State = GameModeFreestyleState::None;

    bool HasInterstitial() const override { return true; }
    bool IsGameplayMode() const override { return true; }

    engine::Task<> Open(GameModeMachine&) override;
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;
    void ManualUpdate(GameModeMachine&) override;

    void Respawn() override;
    bool CanReloadTruck() const override { return State == GameModeFreestyleState::Freestyle; }

private:
    // In the order of a run.
    void LevelLoaded(Level&);
    void TruckLoaded(CarController&);
    void VersusCameraOne();
    void VersusCameraTwo();
    void BeginFreestyle();
    void StartFreestyle();
    void End();
    void EndFreestyle();
    void Continue();
    void InputPauseDelegate(PauseMenuAction);
    static void Start(int level);

    void Pan(std::size_t pan, float delay, void (GameModeFreestyle::*then)());
    void ShowResults(const FreestyleRanking&, const Winnings&);
    void ShowRow(UIEndPosition&, const FreestyleRanking&, std::size_t place) const;

    const LevelAsset& levelAsset;
    TruckAsset* player = nullptr;
    std::vector<TruckAsset*> competitors;  // the player's truck is the last
    const bool skipCameraPan, allowUnlocking, firstEvent;
    bool forfeit = false, levelUnlocked = false;

    engine::Ref<CarController> controller;
    engine::Ref<Level> loadedLevel;
    engine::Ref<UITrick> trick;
    engine::Ref<UITimerCountDown> timer;
    engine::Ref<UILightSimple> lights;
    engine::Ref<UIEndScreen> endScreen;
    std::shared_ptr<InputiPhone> iphone;
    engine::Subscription timeUp, pauseTapped;
};

}  // namespace game
