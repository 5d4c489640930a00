#pragma once

#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/presets/asset_options.h"

namespace engine {
class Renderer;
}

namespace KRB::RuntimeEditor {

using namespace game;

// What a ramp is made of, and how it is painted. One that is placed takes the look of the one that was edited last.
class JumpData final : public BaseInspectableData, public ISurface {
public:
    using Colour = engine::Colour;
    using Vec2 = engine::Vec2;

    std::string m_styleKey = "custom";
    Colour m_color1{0.5f, 0.5f, 0.5f}, m_color2 = m_color1, m_colorLine = m_color1;
    float m_dirtiness = 0.5f, m_lineDirtiness = 1;
    bool m_line = true;
    std::string m_mainTextureKey;   // the ground, which wheels feel too
    std::string m_jumpTextureKey;   // the pattern of its paint
    std::string m_trackTextureKey;  // another ground, where it is not painted
    Vec2 m_jumpTilingValue{1, 1}, m_jumpOffsetValue, m_trackTilingValue{2, 2}, m_trackOffsetValue;
    int m_jumpRotationValue = 0, m_trackRotationValue = 0;  // quarter turns
    bool m_swapJumpTrackTextures = false, m_onlyUseJumpTexture = false, m_jumpTextureHueInvert = false;
    float m_jumpTextureHue = 0;
    bool m_disableColliders = false;

    engine::Ref<engine::Renderer> m_targetRenderer;
    engine::Ref<GameObjectPropertyOptions> m_StyleOptions;
    engine::Ref<TexturePropertyOptions> m_GroundTextures, m_PatternTextures;

    const SurfaceData& GetSurfaceData(engine::Vec3) const override { return SurfaceLibrary::Get(m_surface); }

    std::string DataGuid() const override { return "jump_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnAwake() override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<JumpData>&);

private:
    void Paint(bool hasPattern, bool hasTrack) const;

    static inline engine::Ref<JumpData> m_lastEditedJumpData;
    bool m_collidersAreOff = false;
    SurfaceType m_surface = SurfaceType::Default;
};

}  // namespace KRB::RuntimeEditor
