#pragma once

#include "game/driving/surfaces/surface.h"
#include "game/editor/brushes/editor_brush_tool.h"
#include "game/editor/catalog/spawnable_asset.h"
#include "game/editor/inspector/presets/preset_options.h"
#include "game/editor/placement/placement.h"
#include "game/editor/saving/level_cost.h"

namespace game {

// A mix of props to scatter.
struct ScatterBrushPreset {
    struct Entry {
        engine::Ref<SpawnableAssetMetadata> asset;
        float weight = 1;
        engine::Vec2 scaleRange{0.85f, 1.2f};
        bool alignToGround = false;

        static void Describe(engine::Type<Entry>&);
    };

    std::vector<Entry> entries;
    int perDab = 6;
    float spacing = 3, slopeLimit = 45;
    std::vector<SurfaceType> surfaces;  // the surfaces that it paints on; empty: all

    // picks an entry by weight, for a share from 0 to 1. nullptr: no entry has a weight
    const Entry* Pick(float share) const;
    bool AcceptsSurface(SurfaceType type) const { return surfaces.empty() || std::ranges::count(surfaces, type); }

    static constexpr const char* kEntryName = "VYRGames.RuntimeEditor.Brushes.ScatterBrushOptions+Entry";
    static void Describe(engine::Type<ScatterBrushPreset>&);
};

class ScatterBrushOptions final : public PresetPropertyOptionsOf<ScatterBrushPreset> {
public:
    static void Describe(engine::Type<ScatterBrushOptions>&);
};

// Paints props: those of a preset, or else one of the catalogue.
class PropScatterBrush final : public EditorBrushTool {
public:
    engine::Ref<PropPlacer> propPlacer;
    engine::Ref<engine::Transform> parent;
    bool randomYaw = true;
    engine::Ref<ScatterBrushOptions> brushes;
    std::string brushKey;
    engine::Ref<SpawnableAssetMetadata> asset;

    const ScatterBrushPreset* Preset() const;  // nullptr: the key names no preset
    SpawnableAssetMetadata* Asset() const;     // the brush's own prop, or else the one that was last chosen in the picker

    static void Describe(engine::Type<PropScatterBrush>&);

private:
    void OnStrokeBegin() override;
    bool Accept(const BrushSample&) const override;
    void Paint(const BrushSample&) override;
    bool HasRoomFor(const SpawnableAssetMetadata&);

    LevelCost all_;  // the cost of the whole level, with this stroke's props
    bool isFull_ = false;
};

// Deletes the entities around each sample.
class PropEraseBrush final : public EditorBrushTool {
public:
    uint32_t eraseLayers = ~0u;

    static void Describe(engine::Type<PropEraseBrush>&);

private:
    void Paint(const BrushSample&) override;
};

}  // namespace game
