#pragma once

#include <memory>
#include <vector>

#include "engine/render/light.h"
#include "game/shell/game_mode_base.h"

namespace game {

class IPopupDialog;
class ZOZizizaGeneratorUI;
struct TruckAsset;

// A studio in which one truck is painted. The screen `ZOZizizaGeneratorUI` leads it; the mode brings the player there and back.
class GameModeLiveryDesigner final : public GameModeBase {
public:
    explicit GameModeLiveryDesigner(const TruckAsset*, bool returnToGarage = false);
    ~GameModeLiveryDesigner() override;

    void Back();

    void Session() override { sessionVisit++; }
    engine::Task<> Open(GameModeMachine&) override;
    void ManualUpdate(GameModeMachine&) override { OnKeyDown(); }
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;
    void OnApplicationPause(bool paused) override;

private:
    void ShowLoading();
    void HideLoading();
    void SuppressForeignSceneLights();
    void RestoreForeignSceneLights();
    void OpenScreen();
    void OnKeyDown();
    bool DropsTruck() const;

    const TruckAsset* truckAsset_;
    bool returnToGarage_;
    engine::Ref<ZOZizizaGeneratorUI> liveryGeneratorUI_;
    std::shared_ptr<IPopupDialog> loadingSpinner_;
    std::vector<engine::Ref<engine::Light>> suppressedSceneLights_;
};

}  // namespace game
