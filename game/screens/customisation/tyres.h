#pragma once

#include <vector>

#include "game/editor/inspector/presets/asset_options.h"
#include "game/framework/ui/binding/observable_value.h"
#include "game/screens/customisation/styling.h"
#include "game/screens/customisation/truck_reward.h"

namespace game {

// The size of the tyres, what is written on them, and the colours of the rims.
class Reward_Tyres final : public CollectionTruckReward {
public:
    using Colour = engine::Colour;

    static constexpr int CutTiresSocialPoints = 100;  // this many social points unlock the tyres, too
    static constexpr Colour kUnset{1, 1, 1, 0.5f};

    bool cutTiresEnabled = false, wheelCapsEnabled = true;
    int tyreWidth = 0, tyreHeight = 0;  // steps of their sliders
    std::string rimTextureKey = "Default", treadTextureKey = "Default";
    Colour outerRimColor = kUnset, innerRimColor = kUnset, beadColor = kUnset, rearRimColor = kUnset;
    Colour rimSpecular{0.2f, 0.2f, 0.2f, 1}, tyreTint = kUnset;
    float rimSmoothness = 0.5f, tyreSmoothness = 0.5f;

    // The outer sidewall shows a text or a logo. Each keeps its own values.
    std::string sidewallType = "Text";  // or "Logo"
    std::string tyreText, tyreTextureKey = "None";
    Colour tyreTextColor = kUnset, tyreLogoColor = kUnset;
    float tyreTextScale = 0.5f, tyreTextHeight = 0, tyreLogoScale = 1, tyreLogoHeight = 0;
    bool mirrorText = false, mirrorLogo = false;

    std::string DataGuid() const override { return "tyre_text"; }
    std::string DisplayName() const override { return "Custom Tyres"; }
    int TrucksToUnlock() const override { return 75; }
    bool IsUnlocked() const override;
    void ApplyPropertyChanges() override;
    void FocusCamera() override;

    // The renderers of the tyres, each with its rim in the second slot
    const std::vector<engine::Ref<engine::MeshRenderer>>& Targets() const { return targets_; }
    static float TyreSizeMul(int step) { return 1 + 0.05f * float(step); }
    bool IsLogoSidewall() const { return sidewallType == "Logo"; }
    float SidewallYOffset() const;

    static void Describe(engine::Type<Reward_Tyres>&);

private:
    void CreateRows(RowParent) override;
    void ShowWheelCaps();
    void ApplyTyreSize();
    void ApplyToRenderer(engine::MeshRenderer&, const engine::Texture* sidewall);
    const engine::Texture* Load(const engine::Ref<TexturePropertyOptions>&, std::string_view key, std::string_view handle);

    std::vector<engine::Ref<engine::MeshRenderer>> targets_;  // each draws a tyre in its first slot, and a rim in its second
    engine::Ref<TexturePropertyOptions> tyreTextures_, rimTextures_, treadTextures_;
    engine::Ref<engine::Texture> cutTyreNormal_;
    std::vector<engine::Ref<engine::MeshRenderer>> wheelCaps_;

    ObservableBool logoModeActive_, textModeActive_;
    TextTexture text_{{512, 64}};
    std::pair<int, int> sizeOnWheels_;  // the width and height that the wheels have at present
};

}  // namespace game
