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

    static constexpr int CutTiresSocialPoints = 100;  // these unlock it too
    static constexpr Colour kUnset{1, 1, 1, 0.5f};

    bool m_cutTiresEnabled = false;
    int m_tyreWidth = 0, m_tyreHeight = 0;  // steps
    std::string m_rimTextureKey = "Default", m_treadTextureKey = "Default";
    Colour m_outerRimColor = kUnset, m_innerRimColor = kUnset, m_beadColor = kUnset, m_rearRimColor = kUnset;
    Colour m_rimSpecular{0.2f, 0.2f, 0.2f, 1}, m_tyreTint = kUnset;
    float m_rimSmoothness = 0.5f, m_tyreSmoothness = 0.5f;

    // On the outer wall. Text and logo each keep their own values.
    std::string m_sidewallType = "Text";  // or "Logo"
    std::string m_tyreText, m_tyreTextureKey = "None";
    Colour m_tyreTextColor = kUnset, m_tyreLogoColor = kUnset;
    float m_tyreTextScale = 0.5f, m_tyreTextHeight = 0, m_tyreLogoScale = 1, m_tyreLogoHeight = 0;
    bool m_mirrorText = false, m_mirrorLogo = false;

    std::string DataGuid() const override { return "tyre_text"; }
    std::string DisplayName() const override { return "Custom Tires"; }
    int TrucksToUnlock() const override { return 75; }
    bool IsUnlocked() const override;
    void ApplyPropertyChanges() override;
    void FocusCamera() override;

    static float TyreSizeMul(int step) { return 1 + 0.05f * float(step); }
    bool IsLogoSidewall() const { return m_sidewallType == "Logo"; }
    float SidewallYOffset() const;

    static void Describe(engine::Type<Reward_Tyres>&);

private:
    void CreateRows(RowParent) override;
    void ApplyTyreSize();
    void ApplyToRenderer(engine::MeshRenderer&, const engine::Texture* sidewall);
    const engine::Texture* Load(const engine::Ref<TexturePropertyOptions>&, std::string_view key, std::string_view handle);

    std::vector<engine::Ref<engine::MeshRenderer>> targets;  // each draws a tyre in its first slot, and a rim in its second
    engine::Ref<TexturePropertyOptions> m_tyreTextures, m_rimTextures, m_treadTextures;
    engine::Ref<engine::Texture> m_cutTyreNormal;

    VYRGames::ObservableBool m_logoModeActive, m_textModeActive;
    TextTexture m_text{{512, 64}};
    std::pair<int, int> m_sizeOnWheels;  // width and height, as the wheels have them
};

}  // namespace game
