#pragma once

#include "engine/core/shapes.h"
#include "engine/render/renderer.h"
#include "engine/render/surroundings.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/levels/environment/environment_options.h"

namespace game {

// On the root object of each scenery: describes its ground.
class GroundData final : public engine::Behaviour {
public:
    engine::Ref<engine::Renderer> groundRenderer;
    engine::Bounds bounds;  // the flat part of the ground

    static void Describe(engine::Type<GroundData>&);
};

// What surrounds a player's level: landscape, ground, sky and sun. Its rows are the editor's panel "ENVIRONMENT".
class EnvironmentData final : public BaseInspectableData {
public:
    static constexpr float kViewDistance = 1000;  // metres

    engine::Ref<engine::Light> light;
    engine::Ref<engine::Surroundings> surroundings;
    engine::Ref<SceneryOptions> sceneryOptions;
    engine::Ref<SkyboxPropertyOptions> skyboxes;
    engine::Ref<TexturePropertyOptions> groundTextures;

    std::string sceneryKey = "mountain", skyboxKey = "daylight", groundKey = "OutsideTrackB";
    engine::Colour skyTintColor = engine::Colour::White(), lightTintColor = engine::Colour::White();
    engine::Colour mainTintColor = engine::Colour::Black();  // colours the ground; black leaves it as it is
    float skyExposure = 1, skyVibrance = 1, skyHueShift = 0, skyRotation = 0, skyScale = 1;
    float lightIntensityMultiplier = 1;
    float lightAngleModifier = 0;  // 1: the sun stands overhead
    float cameraViewDistance = kViewDistance;

    static std::string CurrentGroundKey();  // the ground of the loaded level; empty: none is loaded

    void SpawnDefaultSceneryIfMissing();
    void ResetGroundToScenery();
    void ChangeGround(std::string key);

    std::string DataGuid() const override { return "scene_light_data"; }
    std::string GlobalSettingsTag() const override { return "ENVIRONMENT"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnDestroy() override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<EnvironmentData>&);

private:
    void ApplySkyboxAndLighting();
    engine::Material* ApplySkyboxGrading(engine::Material* shared);
    void SpawnScenery();

    engine::Ref<engine::Material> skyboxInstance_;  // a copy of the sky's material, which may be changed
    engine::Ref<engine::SceneObject> scenery_;
    std::string spawnedKey_;
};

}  // namespace game
