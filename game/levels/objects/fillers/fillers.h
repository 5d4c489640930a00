#pragma once

#include "game/editor/inspector/presets/asset_options.h"
#include "game/levels/objects/fillers/surface_filler.h"

namespace engine {
class BoxCollider;
}

namespace game {

class WaterData final : public SurfaceFillerData {
public:
    std::string waterTextureKey;
    Ref<TexturePropertyOptions> waterTextures;

    std::string DataGuid() const override { return "water_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    static void Describe(engine::Type<WaterData>&);
};

// Solid ground that fills gaps. A new one gets the texture of the one that was edited last.
class GapFiller final : public SurfaceFillerData {
public:
    std::string mainTextureKey;
    int rotationIndex = 0;  // quarter turns
    engine::Vec2 tilingValue{0.2f, 0.2f}, offsetValue;
    float bottomTaper = 0;
    engine::Colour tintColor = engine::Colour::White();
    Ref<TexturePropertyOptions> mainTextures;

    void CopyTilingProperties(const GapFiller& source);

    std::string DataGuid() const override { return "gapfiller_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnAwake() override;
    static void Describe(engine::Type<GapFiller>&);

private:
    float BottomTaper() const override { return bottomTaper; }
    engine::Colour SelectionVisualizationColor() const override { return {0.5f, 0.8f, 0.3f}; }

    static inline Ref<GapFiller> lastEditedGapFiller_;
};

// A box that only affects fillers. Only the editor shows it.
class GapShaper final : public BaseInspectableData, public ISelectionCallbackReceiver {
public:
    engine::Ref<engine::BoxCollider> boxCollider;

    static bool AnyGapShaperSelected();
    void SetSelected(bool selected) override { isSelected_ = selected; }

    std::string DataGuid() const override { return "gap_shaper"; }
    void OnAwake() override;
    static void Describe(engine::Type<GapShaper>&);

private:
    void OnEnableStateChanged(bool enabled) override { enabled ? RegisterGizmo() : UnregisterGizmo(); }
    void OnPlayModeChanged(bool);
    void OnDrawGizmo() override;

    bool isSelected_ = false;
};

}  // namespace game
