#pragma once

#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/presets/asset_options.h"

namespace engine {
class Renderer;
}

namespace game {

// The ground and the paint of a ramp. A new ramp looks like the one that was edited last.
class JumpData final : public BaseInspectableData, public ISurface {
public:
    using Colour = engine::Colour;
    using Vec2 = engine::Vec2;

    std::string styleKey = "custom";
    Colour color1{0.5f, 0.5f, 0.5f}, color2 = color1, colorLine = color1;
    float dirtiness = 0.5f, lineDirtiness = 1;
    bool line = true;
    std::string mainTextureKey;   // the ground, which wheels feel too
    std::string jumpTextureKey;   // the pattern of its paint
    std::string trackTextureKey;  // the ground where nothing is painted
    Vec2 jumpTilingValue{1, 1}, jumpOffsetValue, trackTilingValue{2, 2}, trackOffsetValue;
    int jumpRotationValue = 0, trackRotationValue = 0;  // quarter turns
    bool swapJumpTrackTextures = false, onlyUseJumpTexture = false, jumpTextureHueInvert = false;
    float jumpTextureHue = 0;
    bool disableColliders = false;

    engine::Ref<engine::Renderer> targetRenderer;
    engine::Ref<GameObjectPropertyOptions> styleOptions;
    engine::Ref<TexturePropertyOptions> groundTextures, patternTextures;

    SurfaceData GetSurfaceData(engine::Vec3) const override { return SurfaceLibrary::Get(surface_); }

    std::string DataGuid() const override { return "jump_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnAwake() override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<JumpData>&);

private:
    void Paint(bool hasPattern, bool hasTrack) const;

    static inline engine::Ref<JumpData> lastEditedJumpData_;
    bool collidersAreOff_ = false;
    SurfaceType surface_ = SurfaceType::Default;
};

}  // namespace game
