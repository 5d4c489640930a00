#pragma once

#include "engine/render/light.h"
#include "game/editor/entities/asset_proxy.h"
#include "game/editor/inspector/presets/asset_options.h"

// The skies and the landscapes that a level can have.
namespace game {

struct SkyboxPropertyOption {
    std::string materialReference;
    engine::Quat rotation;  // the rotation of the sun
    engine::Colour lightColor;
    float intensity = 0;
    engine::Colour skyColor, equatorColor, groundColor;  // colours of the light in the shade
    bool fog = true;
    engine::Colour fogColor;
    float fogStartDistance = 125, fogEndDistance = 300;

    // nullptr: the option names none
    engine::Material* LoadSkyboxMaterial(ResourceOwner&, std::string_view handleKey) const;

    static constexpr const char* kEntryName = "SkyboxPropertyOption+Entry";
    static void Describe(engine::Type<SkyboxPropertyOption>&);
};

struct EnvironmentSceneryData {
    std::string groundKey;  // the ground that belongs to this scenery
    AssetProxy assetProxy;  // a template with a GroundData

    static constexpr const char* kEntryName = "EnvironmentSceneryData+Entry";
    static void Describe(engine::Type<EnvironmentSceneryData>&);
};

class SkyboxPropertyOptions final : public PresetPropertyOptionsOf<SkyboxPropertyOption> {
public:
    static void Describe(engine::Type<SkyboxPropertyOptions>&);
};

class SceneryOptions final : public PresetPropertyOptionsOf<EnvironmentSceneryData> {
public:
    static void Describe(engine::Type<SceneryOptions>&);
};

}  // namespace game
