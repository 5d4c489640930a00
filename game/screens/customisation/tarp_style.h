#pragma once

#include "game/editor/inspector/presets/asset_options.h"
#include "game/framework/ui/binding/observable_value.h"
#include "game/screens/customisation/styling.h"
#include "game/screens/customisation/truck_reward.h"

namespace game {

class Tarp;

// Whether the truck has a cover over its back, and what is on it. How that hangs and drops is the Tarp's own matter.
class Reward_Tarp final : public CollectionTruckReward {
public:
    using Colour = engine::Colour;

    bool tarpEnabled = false;
    std::string tarpType = "Logo";  // or "Text"
    std::string tarpTextureKey = "None", tarpText;
    Colour logoColor{1, 1, 1, 0.5f};
    float logoScale = 10;
    int logoRotation = 0;  // degrees
    engine::Vec2 logoPosition{0, -0.2f};
    Colour topColor{0, 0, 0, 1}, edgeColor{0, 0, 0, 0};
    Colour topSpecular{0.2f, 0.2f, 0.2f, 1}, edgeSpecular{0.2f, 0.2f, 0.2f, 1};
    float topSmoothness = 0.5f, edgeSmoothness = 0.5f;

    std::string DataGuid() const override { return "tarp_text"; }
    std::string DisplayName() const override { return "Custom Tarps"; }
    int TrucksToUnlock() const override { return 100; }
    void ApplyPropertyChanges() override;
    void FocusCamera() override { ChangeCameraMode(GetTransform(), kView); }

    static void Describe(engine::Type<Reward_Tarp>&);

private:
    static constexpr View kView{-25, 40, 3.4f};

    std::string FeatureKey() const override { return "Tarps"; }
    void CreateRows(RowParent) override;
    void FocusTarp();  // shows the tarp from near, and switches it on so that it can be seen
    bool IsLogoType() const { return tarpType == "Logo"; }
    const engine::Texture* Decoration();

    engine::Ref<Tarp> tarp_;  // the tarp is on an object of its own, which costs nothing while it is off
    engine::Ref<TexturePropertyOptions> tarpTextures_;

    ObservableBool logoModeActive_, textModeActive_;
    TextTexture text_{{512, 512}};
};

}  // namespace game
