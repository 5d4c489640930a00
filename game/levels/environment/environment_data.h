#pragma once

#include "engine/core/shapes.h"
#include "engine/render/renderer.h"
#include "engine/render/surroundings.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/levels/environment/environment_options.h"

namespace KRB::RuntimeEditor {

// On the root of a scenery.
class GroundData final : public engine::Behaviour {
public:
    engine::Ref<engine::Renderer> GroundRenderer;
    engine::Bounds Bounds;  // of what is flat

    static void Describe(engine::Type<GroundData>&);
};

// What surrounds a player's level: landscape, ground, sky and sun. Its rows are the editor's panel "ENVIRONMENT".
class EnvironmentData final : public BaseInspectableData {
public:
    static constexpr float kViewDistance = 1000;  // metres

    engine::Ref<engine::Light> m_light;
    engine::Ref<engine::Surroundings> m_surroundings;
    engine::Ref<SceneryOptions> m_sceneryOptions;
    engine::Ref<SkyboxPropertyOptions> m_skyboxes;
    engine::Ref<TexturePropertyOptions> m_groundTextures;

    std::string m_sceneryKey = "mountain", m_skyboxKey = "daylight", m_groundKey = "OutsideTrackB";
    engine::Colour m_skyTintColor = engine::Colour::White(), m_lightTintColor = engine::Colour::White();
    engine::Colour m_mainTintColor = engine::Colour::Black();  // of the ground; black leaves it as it is
    float m_skyExposure = 1, m_skyVibrance = 1, m_skyHueShift = 0, m_skyRotation = 0, m_skyScale = 1;
    float m_lightIntensityMultiplier = 1;
    float m_lightAngleModifier = 0;  // 1: the sun stands overhead
    float m_cameraViewDistance = kViewDistance;

    // Of the level that is loaded, if any.
    static std::string CurrentGroundKey();
    static float ViewDistance();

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

    engine::Ref<engine::Material> m_skyboxInstance;  // its own
    engine::Ref<engine::SceneObject> scenery_;
    std::string spawnedKey_;
};

}  // namespace KRB::RuntimeEditor

namespace game {
using KRB::RuntimeEditor::EnvironmentData;
using KRB::RuntimeEditor::GroundData;
}  // namespace game
