#include "game/levels/environment/environment_options.h"

#include "engine/render/material.h"

using namespace engine;

namespace game {

Material* SkyboxPropertyOption::LoadSkyboxMaterial(ResourceOwner& owner, std::string_view handleKey) const {
    return LoadOptionAsset<Material>(materialReference, owner, handleKey);
}

void SkyboxPropertyOption::Describe(Type<SkyboxPropertyOption>& t) {
    t.Name("SkyboxPropertyOption");
    t.Field("materialReference", &SkyboxPropertyOption::materialReference);
    t.Field("rotation", &SkyboxPropertyOption::rotation);
    t.Field("lightColor", &SkyboxPropertyOption::lightColor);
    t.Field("intensity", &SkyboxPropertyOption::intensity);
    t.Field("skyColor", &SkyboxPropertyOption::skyColor);
    t.Field("equatorColor", &SkyboxPropertyOption::equatorColor);
    t.Field("groundColor", &SkyboxPropertyOption::groundColor);
    t.Field("fog", &SkyboxPropertyOption::fog);
    t.Field("fogColor", &SkyboxPropertyOption::fogColor);
    t.Field("fogStartDistance", &SkyboxPropertyOption::fogStartDistance);
    t.Field("fogEndDistance", &SkyboxPropertyOption::fogEndDistance);
}

void EnvironmentSceneryData::Describe(Type<EnvironmentSceneryData>& t) {
    t.Name("EnvironmentSceneryData");
    t.Field("groundKey", &EnvironmentSceneryData::groundKey);
    t.Field("assetProxy", &EnvironmentSceneryData::assetProxy);
}

void SkyboxPropertyOptions::Describe(Type<SkyboxPropertyOptions>& t) { DescribeOptions(t.Name("SkyboxPropertyOptions")); }
void SceneryOptions::Describe(Type<SceneryOptions>& t) { DescribeOptions(t.Name("SceneryOptions")); }

}  // namespace game
