#include "game/levels/environment/environment_data.h"

#include "engine/render/camera.h"
#include "engine/render/material.h"
#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "game/driving/factory/cameras.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/inspector/help.h"
#include "game/framework/rendering/property_blocks.h"
#include "game/framework/scene/check_argument.h"

using namespace engine;

namespace game {

constexpr float kNearestView = 100, kFurthestView = 2000;

static const Property kMainTex{"_MainTex"}, kTintColor{"_TintColor"}, kSkyExposure{"_Exposure"}, kSkyRotation{"_Rotation"};
static const Property kSkySaturation{"_Saturation"}, kSkyHueShift{"_HueShift"}, kSkyTint{"_SkyTint"}, kSkyScale{"_SkyScale"};

std::string EnvironmentData::CurrentGroundKey() {
    const EnvironmentData* const environment = Find::First<EnvironmentData>();
    return environment ? environment->groundKey : "";
}

void EnvironmentData::ApplyPropertyChanges() {
    sceneryOptions->ValidateKey(sceneryKey);
    skyboxes->ValidateKey(skyboxKey);
    groundTextures->ValidateKey(groundKey);
    cameraViewDistance = std::clamp(cameraViewDistance, kNearestView, kFurthestView);  // levels come from anybody
    ApplySkyboxAndLighting();
    SpawnScenery();
    ChangeGround(groundKey);
    Lighting::RefreshReflections();
}

void EnvironmentData::SpawnDefaultSceneryIfMissing() {
    if (!scenery_) Apply(ApplyChangeReason::None);
}

void EnvironmentData::OnDestroy() {
    BaseInspectableData::OnDestroy();
    Generator::Cameras::SetViewDistance(0);
    Destroy(skyboxInstance_.Get());
}

// ---- Sky and light

void EnvironmentData::ApplySkyboxAndLighting() {
    const SkyboxPropertyOption& sky = (*skyboxes)[skyboxKey].data;
    const float fogBegins = sky.fogEndDistance > 0 ? sky.fogStartDistance / sky.fogEndDistance : 0;
    surroundings->SetEnabled(false);  // changes take effect when it is enabled again
    surroundings->sky = ApplySkyboxGrading(sky.LoadSkyboxMaterial(*this, "skybox"));
    surroundings->shade = {sky.skyColor, sky.equatorColor, sky.groundColor};
    surroundings->fog = {sky.fog, sky.fogColor, fogBegins * cameraViewDistance, cameraViewDistance};
    surroundings->SetEnabled(true);

    Generator::Cameras::SetViewDistance(cameraViewDistance);  // for the truck's cameras
    if (Camera* camera = Camera::Main()) {
        camera->SetFar(cameraViewDistance);
        camera->SetCullDistances(Generator::Cameras::BuildCullDistances(cameraViewDistance));
    }

    const Colour own = sky.lightColor, tint = lightTintColor;
    light->tint = {own.r * tint.r, own.g * tint.g, own.b * tint.b, own.a * tint.a};
    light->intensity = sky.intensity * lightIntensityMultiplier;
    light->GetTransform().SetRotation(Slerp(sky.rotation, Quat::Euler({90, 0, 0}), lightAngleModifier));
}

Material* EnvironmentData::ApplySkyboxGrading(Material* shared) {
    if (!shared) return nullptr;
    if (skyboxInstance_ && skyboxInstance_->GetShader() == shared->GetShader()) skyboxInstance_->TakeValues(*shared);
    else Destroy(std::exchange(skyboxInstance_, &shared->Copy()).Get());

    Material& graded = *skyboxInstance_;
    graded.SetName(shared->Name() + " (Graded)");
    graded.Set(kSkyTint, skyTintColor);
    graded.Set(kSkyExposure, skyExposure);
    graded.Set(kSkySaturation, skyVibrance);
    graded.Set(kSkyHueShift, skyHueShift);
    graded.Set(kSkyRotation, skyRotation);
    graded.Set(kSkyScale, skyScale);
    graded.SetKeyword("_SKYGRADED_ON", true);
    graded.SetKeyword("_SKYHUE_ON", !Near(skyHueShift, 0.f));
    return &graded;
}

// ---- Landscape and ground

void EnvironmentData::SpawnScenery() {
    const auto* const option = sceneryOptions->TryFind(sceneryKey);
    if (!option || (scenery_ && spawnedKey_ == sceneryKey)) return;
    DestroyNow(scenery_.Get());
    scenery_ = &SceneObjectUtils::InstantiateProp(option->data.assetProxy, &GetTransform(), sceneryKey);
    spawnedKey_ = sceneryKey;
}

void EnvironmentData::ResetGroundToScenery() {
    const auto* const scenery = sceneryOptions->TryFind(sceneryKey);
    if (scenery && groundTextures->TryFind(scenery->data.groundKey)) ChangeGround(scenery->data.groundKey);
}

void EnvironmentData::ChangeGround(std::string key) {
    groundKey = std::move(key);
    const GroundData* const ground = scenery_ ? scenery_->Get<GroundData>() : nullptr;
    if (!ground || !CheckArgument(ground->groundRenderer, "mainTargetRenderer", this)) return;

    const TexturePropertyOption& option = (*groundTextures)[groundKey].data;
    const auto block = MaterialPropertyBlockPool::Get(ground->groundRenderer.Get());
    MaterialPropertyBlockPool::SetTextureOrDefault(*block, kMainTex, option.LoadTextureOption(*this, "ground"),
                                                   &Texture::White());
    block->Set(kTintColor, mainTintColor);
    SurfaceLibrary::ApplyTo(ground->groundRenderer->GetObject(), option.surface);
}

void EnvironmentData::CreateControlsUI(SceneObject& parent) {
    using namespace InspectorControlFactory;
    PresetProperty(*this, "Scenery", "m_sceneryKey", sceneryOptions.Get(), parent,
                   {.onValueChange = [this] { ResetGroundToScenery(); }});
    PresetProperty(*this, "Skybox", "m_skyboxKey", skyboxes.Get(), parent);
    ColorProperty(*this, "Sky Color", "m_skyTintColor", parent);
    RangeProperty(*this, "Sky Exposure", "m_skyExposure", 0, 3, parent);
    RangeProperty(*this, "Sky Vibrance", "m_skyVibrance", 0, 2, parent);
    RangeProperty(*this, "Sky Hue Shift", "m_skyHueShift", 0, 1, parent);
    RangeProperty(*this, "Sky Rotation", "m_skyRotation", 0, 360, parent);
    RangeProperty(*this, "Sky Scale", "m_skyScale", 0.5f, 2, parent);
    PresetProperty(*this, "Ground", "m_groundKey", groundTextures.Get(), parent);
    ColorProperty(*this, "Ground Tint", "m_mainTintColor", parent, {.defaultColor = Colour::Black()});
    ColorProperty(*this, "Light Tint", "m_lightTintColor", parent);
    RangeProperty(*this, "Light Multiplier", "m_lightIntensityMultiplier", 0, 2, parent);
    RangeProperty(*this, "Light Angle", "m_lightAngleModifier", 0, 1, parent);
    RangeProperty(*this, "View Distance", "m_cameraViewDistance", kNearestView, kFurthestView, parent);
}

void GroundData::Describe(Type<GroundData>& t) {
    t.Name("GroundData").Base<Behaviour>();
    t.Field("groundRenderer", &GroundData::groundRenderer);
    t.Field("bounds", &GroundData::bounds);
}

void EnvironmentData::Describe(Type<EnvironmentData>& t) {
    using Self = EnvironmentData;
    t.Name("EnvironmentData").Base<BaseInspectableData>();
    t.Field("m_light", &Self::light);
    t.Field("m_surroundings", &Self::surroundings);
    t.Field("m_sceneryOptions", &Self::sceneryOptions);
    t.Field("m_skyboxes", &Self::skyboxes);
    t.Field("m_groundTextures", &Self::groundTextures);
    t.Field("m_sceneryKey", &Self::sceneryKey).With(Saveable{"sceneryKey"});
    t.Field("m_skyboxKey", &Self::skyboxKey).With(Saveable{"skyboxKey"});
    t.Field("m_skyTintColor", &Self::skyTintColor).With(Saveable{"skyTintColor"});
    t.Field("m_skyExposure", &Self::skyExposure).With(Saveable{"skyExposure"});
    t.Field("m_skyVibrance", &Self::skyVibrance).With(Saveable{"skyVibrance"});
    t.Field("m_skyHueShift", &Self::skyHueShift).With(Saveable{"skyHueShift"});
    t.Field("m_skyRotation", &Self::skyRotation).With(Saveable{"skyRotation"});
    t.Field("m_skyScale", &Self::skyScale).With(Saveable{"skyScale"});
    t.Field("m_groundKey", &Self::groundKey).With(Saveable{"groundKey"});
    t.Field("m_mainTintColor", &Self::mainTintColor).With(Saveable{"groundTintColor"});
    t.Field("m_lightTintColor", &Self::lightTintColor).With(Saveable{"lightTintColorTint"});
    t.Field("m_lightIntensityMultiplier", &Self::lightIntensityMultiplier).With(Saveable{"lightIntensityMultiplier"});
    t.Field("m_lightAngleModifier", &Self::lightAngleModifier)
        .With(Saveable{"lightAngleModifier"}, InspectableHelpAttribute{"1 puts the sun overhead"});
    t.Field("m_cameraViewDistance", &Self::cameraViewDistance)
        .With(Saveable{"cameraViewDistance"}, InspectableHelpAttribute{"Shorter views run faster"});
}

}  // namespace game
