#pragma once

#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/presets/asset_options.h"
#include "game/editor/placement/placement.h"

namespace engine {
class Renderer;
}

namespace game {

class FlagData final : public BaseInspectableData {
public:
    std::string bannerKey;
    int bannerRotation = 0;  // quarter turns of the picture
    engine::Colour flagColor = engine::Colour::White(), poleColor{0.5f, 0.5f, 0.5f};
    engine::Ref<engine::Renderer> bannerRenderer, poleRenderer;
    engine::Ref<TexturePropertyOptions> bannerTextures;

    std::string DataGuid() const override { return "flag"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<FlagData>&);
};

// Gives every new tree a different look.
class TreeData final : public BaseInspectableData, public ISeedableEntityData {
public:
    struct RandomizationParameters {  // the least and the most for each value
        engine::Vec2 scaleLimits{0.9f, 1.1f}, saturationLimits{0, 0.15f}, brightnessLimits{0.45f, 0.55f};
        static void Describe(engine::Type<RandomizationParameters>&);
    };

    engine::Colour color1{0.5f, 0.5f, 0.5f};  // tints the leaves; this grey doesn't change them
    engine::Ref<engine::Renderer> leafRenderer;
    RandomizationParameters randomizationParams;

    void RandomizeEntityParameters(int seed) override;

    std::string DataGuid() const override { return "tree_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<TreeData>&);
};

class ModularRoadData final : public BaseInspectableData {
public:
    bool withLights = true, withLines = true;
    engine::Ref<engine::SceneObject> lights, lines;

    std::string DataGuid() const override { return "modular_road_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<ModularRoadData>&);
};

}  // namespace game
