#pragma once

#include <functional>

#include "engine/core/event.h"
#include "engine/core/maths.h"
#include "game/data/records/championship.h"
#include "game/shell/game_mode_base.h"

namespace game {

class CameraRotate;
struct LevelAsset;
struct TruckAsset;

// The workshop: one truck on its mark, a camera that circles it, and the screen on which the player fits parts and repairs.
// A truck that is handed over is driven in if it still runs by then. Else it is built anew, with the dents that were saved.
class GameModeGarage final : public GameModeBase {
public:
    GameModeGarage();                                           // with the player's truck
    GameModeGarage(const LevelAsset*, TruckRoot* truck);        // after an event
    GameModeGarage(const ChampionshipInfo*, TruckRoot* truck);  // after an event of a championship
    GameModeGarage(TruckRoot* truck, std::function<void()> exitAction);
    explicit GameModeGarage(const TruckAsset&);  // opened from the livery designer, to which it returns
    ~GameModeGarage() override;

    static inline GameModeGarage* instance = nullptr;  // the open garage; nullptr: none

    void SeatTruckOnMark(TruckRoot&);
    void SaveGarageTruck() const;
    void ExitGarage();
    void OpenPaintDesigner() const;
    static void SelectTruckAndReloadGarage(const TruckAsset&, const std::function<void()>& close);

    void Session() override { sessionVisit++; }
    engine::Task<> Open(GameModeMachine&) override;
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;
    void OnApplicationPause(bool paused) override;

private:
    static engine::Task<> LoadGarageScene();
    static engine::Task<> UnloadGarageScene();
    void TruckLoaded(TruckRoot&);
    void EnsureTruckRiser(float top);
    void SaveSoon();
    void ClearAway();

    engine::Ref<TruckRoot> truck_;
    std::function<void()> exitAction_;
    const TruckAsset* returnToLiveryDesignerTruck_ = nullptr;
    engine::Vec3 truckTarget_;  // the mark on the floor
    engine::Ref<engine::SceneObject> truckRiser_;
    engine::Subscription customised_;
    Delayed save_;
};

}  // namespace game
