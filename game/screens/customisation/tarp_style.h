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

    bool m_tarpEnabled = false;
    std::string m_tarpType = "Logo";  // or "Text"
    std::string m_tarpTextureKey = "None", m_tarpText;
    Colour m_logoColor{1, 1, 1, 0.5f};
    float m_logoScale = 10;
    int m_logoRotation = 0;  // degrees
    engine::Vec2 m_logoPosition{0, -0.2f};
    Colour m_topColor{0, 0, 0, 1}, m_edgeColor{0, 0, 0, 0};
    Colour m_topSpecular{0.2f, 0.2f, 0.2f, 1}, m_edgeSpecular{0.2f, 0.2f, 0.2f, 1};
    float m_topSmoothness = 0.5f, m_edgeSmoothness = 0.5f;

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
    void FocusTarp();  // and switches it on: who styles it wants to see it
    bool IsLogoType() const { return m_tarpType == "Logo"; }
    const engine::Texture* Decoration();

    engine::Ref<Tarp> tarp;  // on an object of its own, which costs nothing while it is off
    engine::Ref<TexturePropertyOptions> m_tarpTextures;

    VYRGames::ObservableBool m_logoModeActive, m_textModeActive;
    TextTexture m_text{{512, 512}};
};

}  // namespace game
