#include "game/levels/environment/environment_data.h"

#include "engine/render/camera.h"
#include "engine/render/material.h"
#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "game/driving/factory/cameras.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/inspector/control_factory.h"
#include "game/framework/rendering/property_blocks.h"
#include "game/framework/scene/check_argument.h"

using namespace engine;

namespace KRB::RuntimeEditor {

constexpr float kNearestView = 100, kFurthestView = 2000;

static const Property kMainTex{"_MainTex"}, kTintColor{"_TintColor"}, kSkyExposure{"_Exposure"}, kSkyRotation{"_Rotation"};
static const Property kSkySaturation{"_Saturation"}, kSkyHueShift{"_HueShift"}, kSkyTint{"_SkyTint"}, kSkyScale{"_SkyScale"};

std::string EnvironmentData::CurrentGroundKey() {
    const EnvironmentData* const environment = Find::First<EnvironmentData>();
    return environment ? environment->m_groundKey : "";
}

float EnvironmentData::ViewDistance() {
    const EnvironmentData* const environment = Find::First<EnvironmentData>();
    return environment ? environment->m_cameraViewDistance : kViewDistance;
}

void EnvironmentData::ApplyPropertyChanges() {
    m_sceneryOptions->ValidateKey(m_sceneryKey);
    m_skyboxes->ValidateKey(m_skyboxKey);
    m_groundTextures->ValidateKey(m_groundKey);
    m_cameraViewDistance = std::clamp(m_cameraViewDistance, kNearestView, kFurthestView);  // levels come from anybody
    ApplySkyboxAndLighting();
    SpawnScenery();
    ChangeGround(m_groundKey);
    Lighting::RefreshReflections();
}

void EnvironmentData::SpawnDefaultSceneryIfMissing() {
    if (!scenery_) Apply(ApplyChangeReason::None);
}

void EnvironmentData::OnDestroy() {
    BaseInspectableData::OnDestroy();
    Destroy(m_skyboxInstance.Get());
}

// ---- Above

void EnvironmentData::ApplySkyboxAndLighting() {
    const SkyboxPropertyOption& sky = (*m_skyboxes)[m_skyboxKey].Data;
    const float fogBegins = sky.fogEndDistance > 0 ? sky.fogStartDistance / sky.fogEndDistance : 0;
    m_surroundings->SetEnabled(false);  // they count from when they are enabled
    m_surroundings->sky = ApplySkyboxGrading(sky.LoadSkyboxMaterial(*this, "skybox"));
    m_surroundings->shade = {sky.skyColor, sky.equatorColor, sky.groundColor};
    m_surroundings->fog = {sky.fog, sky.fogColor, fogBegins * m_cameraViewDistance, m_cameraViewDistance};
    m_surroundings->SetEnabled(true);

    if (Camera* camera = Camera::Main()) {
        camera->SetFar(m_cameraViewDistance);
        camera->SetCullDistances(Generator::Cameras::BuildCullDistances(m_cameraViewDistance));
    }

    const Colour own = sky.lightColor, tint = m_lightTintColor;
    m_light->tint = {own.r * tint.r, own.g * tint.g, own.b * tint.b, own.a * tint.a};
    m_light->intensity = sky.intensity * m_lightIntensityMultiplier;
    m_light->GetTransform().SetRotation(Slerp(sky.rotation, Quat::Euler({90, 0, 0}), m_lightAngleModifier));
}

Material* EnvironmentData::ApplySkyboxGrading(Material* shared) {
    if (!shared) return nullptr;
    if (m_skyboxInstance && m_skyboxInstance->GetShader() == shared->GetShader()) m_skyboxInstance->TakeValues(*shared);
    else Destroy(std::exchange(m_skyboxInstance, &shared->Copy()).Get());

    Material& graded = *m_skyboxInstance;
    graded.SetName(shared->Name() + " (Graded)");
    graded.Set(kSkyTint, m_skyTintColor);
    graded.Set(kSkyExposure, m_skyExposure);
    graded.Set(kSkySaturation, m_skyVibrance);
    graded.Set(kSkyHueShift, m_skyHueShift);
    graded.Set(kSkyRotation, m_skyRotation);
    graded.Set(kSkyScale, m_skyScale);
    graded.SetKeyword("_SKYGRADED_ON", true);
    graded.SetKeyword("_SKYHUE_ON", !Near(m_skyHueShift, 0.f));
    return &graded;
}

// ---- Below

void EnvironmentData::SpawnScenery() {
    const auto* const option = m_sceneryOptions->TryFind(m_sceneryKey);
    if (!option || (scenery_ && spawnedKey_ == m_sceneryKey)) return;
    DestroyNow(scenery_.Get());
    scenery_ = &SceneObjectUtils::InstantiateProp(option->Data.assetProxy, &GetTransform(), m_sceneryKey);
    spawnedKey_ = m_sceneryKey;
}

void EnvironmentData::ResetGroundToScenery() {
    const auto* const scenery = m_sceneryOptions->TryFind(m_sceneryKey);
    if (scenery && m_groundTextures->TryFind(scenery->Data.groundKey)) ChangeGround(scenery->Data.groundKey);
}

void EnvironmentData::ChangeGround(std::string key) {
    m_groundKey = std::move(key);
    const GroundData* const ground = scenery_ ? scenery_->Get<GroundData>() : nullptr;
    if (!ground || !CheckArgument(ground->GroundRenderer, "mainTargetRenderer", this)) return;

    const TexturePropertyOption& option = (*m_groundTextures)[m_groundKey].Data;
    const auto block = MaterialPropertyBlockPool::Get(ground->GroundRenderer.Get());
    MaterialPropertyBlockPool::SetTextureOrDefault(*block, kMainTex, option.LoadTextureOption(*this, "ground"),
                                                   &Texture::White());
    block->Set(kTintColor, m_mainTintColor);
    SurfaceLibrary::ApplyTo(ground->GroundRenderer->GetObject(), option.Surface);
}

void EnvironmentData::CreateControlsUI(SceneObject& parent) {
    using namespace InspectorControlFactory;
    PresetProperty(*this, "Scenery", "m_sceneryKey", m_sceneryOptions.Get(), parent,
                   {.onValueChange = [this] { ResetGroundToScenery(); }});
    PresetProperty(*this, "Skybox", "m_skyboxKey", m_skyboxes.Get(), parent);
    ColorProperty(*this, "Sky Color", "m_skyTintColor", parent);
    RangeProperty(*this, "Sky Exposure", "m_skyExposure", 0, 3, parent);
    RangeProperty(*this, "Sky Vibrance", "m_skyVibrance", 0, 2, parent);
    RangeProperty(*this, "Sky Hue Shift", "m_skyHueShift", 0, 1, parent);
    RangeProperty(*this, "Sky Rotation", "m_skyRotation", 0, 360, parent);
    RangeProperty(*this, "Sky Scale", "m_skyScale", 0.5f, 2, parent);
    PresetProperty(*this, "Ground", "m_groundKey", m_groundTextures.Get(), parent);
    ColorProperty(*this, "Ground Tint", "m_mainTintColor", parent, {.defaultColor = Colour::Black()});
    ColorProperty(*this, "Light Tint", "m_lightTintColor", parent);
    RangeProperty(*this, "Light Multiplier", "m_lightIntensityMultiplier", 0, 2, parent);
    RangeProperty(*this, "Light Angle", "m_lightAngleModifier", 0, 1, parent);
    RangeProperty(*this, "View Distance", "m_cameraViewDistance", kNearestView, kFurthestView, parent);
}

void GroundData::Describe(Type<GroundData>& t) {
    t.Name("GroundData").Base<Behaviour>();
    t.Field("groundRenderer", &GroundData::GroundRenderer);
    t.Field("bounds", &GroundData::Bounds);
}

void EnvironmentData::Describe(Type<EnvironmentData>& t) {
    using Self = EnvironmentData;
    t.Name("EnvironmentData").Base<BaseInspectableData>();
    t.Field("m_light", &Self::m_light);
    t.Field("m_surroundings", &Self::m_surroundings);
    t.Field("m_sceneryOptions", &Self::m_sceneryOptions);
    t.Field("m_skyboxes", &Self::m_skyboxes);
    t.Field("m_groundTextures", &Self::m_groundTextures);
    t.Field("m_sceneryKey", &Self::m_sceneryKey).With(Saveable{"sceneryKey"});
    t.Field("m_skyboxKey", &Self::m_skyboxKey).With(Saveable{"skyboxKey"});
    t.Field("m_skyTintColor", &Self::m_skyTintColor).With(Saveable{"skyTintColor"});
    t.Field("m_skyExposure", &Self::m_skyExposure).With(Saveable{"skyExposure"});
    t.Field("m_skyVibrance", &Self::m_skyVibrance).With(Saveable{"skyVibrance"});
    t.Field("m_skyHueShift", &Self::m_skyHueShift).With(Saveable{"skyHueShift"});
    t.Field("m_skyRotation", &Self::m_skyRotation).With(Saveable{"skyRotation"});
    t.Field("m_skyScale", &Self::m_skyScale).With(Saveable{"skyScale"});
    t.Field("m_groundKey", &Self::m_groundKey).With(Saveable{"groundKey"});
    t.Field("m_mainTintColor", &Self::m_mainTintColor).With(Saveable{"groundTintColor"});
    t.Field("m_lightTintColor", &Self::m_lightTintColor).With(Saveable{"lightTintColorTint"});
    t.Field("m_lightIntensityMultiplier", &Self::m_lightIntensityMultiplier).With(Saveable{"lightIntensityMultiplier"});
    t.Field("m_lightAngleModifier", &Self::m_lightAngleModifier).With(Saveable{"lightAngleModifier"});
    t.Field("m_cameraViewDistance", &Self::m_cameraViewDistance).With(Saveable{"cameraViewDistance"});
}

}  // namespace KRB::RuntimeEditor
