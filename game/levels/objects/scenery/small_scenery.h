#pragma once

#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/presets/asset_options.h"
#include "game/editor/placement/placement.h"

namespace engine {
class Renderer;
}

namespace KRB::RuntimeEditor {

using namespace game;

class FlagData final : public BaseInspectableData {
public:
    std::string m_bannerKey;
    int m_bannerRotation = 0;  // quarter turns of the picture
    engine::Colour m_FlagColor = engine::Colour::White(), m_PoleColor{0.5f, 0.5f, 0.5f};
    engine::Ref<engine::Renderer> m_bannerRenderer, m_poleRenderer;
    engine::Ref<TexturePropertyOptions> m_BannerTextures;

    std::string DataGuid() const override { return "flag"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<FlagData>&);
};

// No two trees that are placed look the same.
class TreeData final : public BaseInspectableData, public VYRGames::RuntimeEditor::ISeedableEntityData {
public:
    struct RandomizationParameters {  // each the least and the most
        engine::Vec2 scaleLimits{0.9f, 1.1f}, saturationLimits{0, 0.15f}, brightnessLimits{0.45f, 0.55f};
        static void Describe(engine::Type<RandomizationParameters>&);
    };

    engine::Colour m_color1{0.5f, 0.5f, 0.5f};  // of the leaves; this grey leaves them as they were painted
    engine::Ref<engine::Renderer> m_leafRenderer;
    RandomizationParameters m_randomizationParams;

    void RandomizeEntityParameters(int seed) override;

    std::string DataGuid() const override { return "tree_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<TreeData>&);
};

class ModularRoadData final : public BaseInspectableData {
public:
    bool m_lights = true, m_lines = true;
    engine::Ref<engine::SceneObject> lights, lines;

    std::string DataGuid() const override { return "modular_road_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<ModularRoadData>&);
};

}  // namespace KRB::RuntimeEditor
