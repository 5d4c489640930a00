#pragma once

#include "engine/core/colour.h"
#include "engine/core/maths.h"
#include "engine/render/renderer.h"
#include "engine/scene/behaviour.h"

// Components with which a template gives shaders a value.
namespace game {

// Sets "_WindDirection" for all shaders to the forward direction of its object. When it goes, there is no wind any more.
class CustomWindZone final : public engine::Behaviour {
public:
    float mainWind = 1;

    void OnEnable() override { OnUpdate(); }
    void OnUpdate() override;
    void OnDisable() override;
    static void Describe(engine::Type<CustomWindZone>&);
};

// These set one value of the renderer on the same object. This one sets "_InstanceColor".
class PerInstanceColor final : public engine::Behaviour {
public:
    engine::Colour color{0.5f, 0.5f, 0.5f, 1};

    void OnAwake() override;
    static void Describe(engine::Type<PerInstanceColor>&);
};

// Sets "_Instance_LightmapHeight".
class PerInstanceLightmapHeight final : public engine::Behaviour {
public:
    float lightmapHeight = 0.5f;

    void OnAwake() override;
    static void Describe(engine::Type<PerInstanceLightmapHeight>&);
};

// Sets "_Instance_ST".
class PerInstanceScaleOffset final : public engine::Behaviour {
public:
    engine::Vec4 scaleOffset{1, 1, 0, 0};

    void OnAwake() override;
    static void Describe(engine::Type<PerInstanceScaleOffset>&);
};

// Gives the renderers of the coarser levels of the LodGroup beside it the baked light of those of the finest.
class LODGroupLightmapCopy final : public engine::Behaviour {
public:
    void SetLightmaps();

    void OnAwake() override { SetLightmaps(); }
    static void Describe(engine::Type<LODGroupLightmapCopy>&);
};

// Gives the material that an object is drawn with, whichever kind of renderer it has.
class MaterialSource : public engine::Behaviour {
public:
    virtual engine::Material* Material() = 0;

    static void Describe(engine::Type<MaterialSource>&);
};

}  // namespace game
