#pragma once

#include <vector>

#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/presets/asset_options.h"

// What a level's maker can change about the look of a prop. The shader Props/Looks/Surface knows all their values.
namespace game {

class VisibilityData : public BaseInspectableData {
public:
    bool isVisible = true;
    bool showInEditorWhenHidden = false;           // shows a hidden object as a ghost, so that it can still be selected
    engine::Ref<engine::Renderer> targetRenderer;  // none: the renderer of its own object
    engine::Ref<engine::Material> disabledMaterial, originalMaterial;

    std::string DataGuid() const override { return "visibility_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnAwake() override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<VisibilityData>&);

protected:
    // Adds the controls that are greyed out while the object is hidden
    virtual void CreateVisualPropertyControls(engine::SceneObject& parent) {}

private:
    void OnPlayStateChanged(bool);

    engine::Ref<canvas::CanvasGroup> subContentGroup_;
};

// A texture out of a list, how it lies, and the ground that goes with it.
class TextureData final : public VisibilityData, public ISurface {
public:
    std::string mainTextureKey;
    int rotationIndex = 0;  // quarter turns
    engine::Vec2 tilingValue{1, 1}, offsetValue;
    float alpha = 1;
    bool stochastic = false;  // varies the texture so that nobody sees it repeat
    engine::Ref<TexturePropertyOptions> mainTextures;
    engine::Ref<engine::Material> transparentMaterial;

    // Shows another texture in place of the chosen one; the surface stays the same. nullptr: the chosen one again.
    void ShowInstead(engine::Texture*);
    bool SupportsTransparency() const { return bool(transparentMaterial); }
    float EffectiveAlpha() const;  // including the tint's. Never so low that the player couldn't find the object again
    void CopyTilingProperties(const TextureData&);
    void RotateClockwise() { Rotate(1); }
    void RotateCounterClockwise() { Rotate(3); }

    SurfaceData GetSurfaceData(engine::Vec3) const override { return SurfaceLibrary::Get(surface_); }

    std::string DataGuid() const override { return "texture_data"; }
    void ApplyPropertyChanges() override;
    void OnAwake() override;

    static void Describe(engine::Type<TextureData>&);

private:
    void CreateVisualPropertyControls(engine::SceneObject& parent) override;
    void Rotate(int quarters);
    const TexturePropertyOption* ChooseTexture();

    SurfaceType surface_ = SurfaceType::Default;
    engine::Ref<engine::Texture> instead_;
};

// Up to three colours, for three groups of renderers.
class TintData final : public BaseInspectableData {
public:
    using Renderers = std::vector<engine::Ref<engine::Renderer>>;

    engine::Colour mainTintColor = engine::Colour::White(), secondaryTintColor = engine::Colour::White();
    engine::Colour tertiaryTintColor = engine::Colour::White();
    Renderers mainTargetRenderers, secondaryTargetRenderers, tertiaryTargetRenderers;
    bool hasTintMask = false;  // the main renderers take the second colour too, where their texture is transparent
    bool softEdge = true;      // blends the two colours at their border

    std::string DataGuid() const override { return "tint_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<TintData>&);

private:
    TextureData* TransparentTexture() const;  // nullptr: the prop cannot be seen through

    float lastAppliedTintAlpha_ = 1;
};

}  // namespace game
