#pragma once

#include "game/screens/customisation/truck_reward.h"

namespace game {

// The colours of the axles, how wide they are, and how far apart.
class Reward_Axle final : public CollectionTruckReward {
public:
    static constexpr engine::Colour DefaultAxleColor{0.05f, 0.05f, 0.05f, 1};

    engine::Colour color1 = DefaultAxleColor, color2 = DefaultAxleColor;
    engine::Colour color3 = DefaultAxleColor, color4 = DefaultAxleColor;
    bool zonedColorsInitialized = true;  // false in saved data from before there were four colours
    int frontAxleWidth = 0, backAxleWidth = 0, frontAxlePosition = 0, backAxlePosition = 0;  // steps of their sliders

    std::string DataGuid() const override { return "reward_axle"; }
    std::string DisplayName() const override { return "Axle Colors"; }
    int TrucksToUnlock() const override { return 0; }
    void ApplyPropertyChanges() override;
    void FocusCamera() override;

    void ResetGeometry();

    void OnDataLoaded() override;
    static void Describe(engine::Type<Reward_Axle>&);

private:
    void CreateRows(RowParent) override;
};

}  // namespace game
