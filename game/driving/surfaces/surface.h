#pragma once

#include <array>
#include <string_view>

#include "engine/core/colour.h"
#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Collider;
class PhysicsMaterial;
class Texture;
}  // namespace engine

namespace game {

enum class SurfaceType { Default, Dirt, Mud, Gravel, Sand, Snow, Grass, Metal, Concrete, Asphalt, Plastic, Wood, Water };
void Describe(engine::Type<SurfaceType>&);

enum class SurfaceParticle { Dust, TireSmoke, Grass, None };  // what wheels throw up on this ground

// The properties of one kind of ground.
struct SurfaceData {
    SurfaceType type = SurfaceType::Default;
    SurfaceParticle particleType = SurfaceParticle::Dust;
    engine::Colour particleColor{0.55f, 0.42f, 0.30f, 1};
    float particleAmount = 1;
    float wetness = 0;  // 0 to 1
    bool takesSkidmarks = true;

    float clodWetness = 0.35f;
    engine::Colour clodColor{0.17f, 0.13f, 0.09f, 1}, subSoilColor{0.34f, 0.26f, 0.19f, 1};
    // These have no effect on any force: tyres grip all ground alike.
    float frictionCoefficient = 1, cohesion = 0, rollingResistance = 0.018f;
    float restitution = 1, bearingCushion = 0, stiffness = 1;
    engine::Ref<engine::PhysicsMaterial> physicsMaterial = {};  // the material for colliders with this surface

    bool IsHard() const { return type >= SurfaceType::Metal && type <= SurfaceType::Wood; }
};

// Ground that can differ from point to point.
class ISurface {
public:
    virtual ~ISurface() = default;
    virtual SurfaceData GetSurfaceData(engine::Vec3 point) const = 0;
    static void Describe(engine::Type<ISurface>&);
};

// One shared record for each kind of ground. Copy one before you change it.
struct SurfaceLibrary {
    static const SurfaceData& Get(SurfaceType);
    static void ApplyTo(engine::SceneObject&, SurfaceType);
    static void ApplyPhysicsMaterial(engine::SceneObject&, const SurfaceData&);
};

// Marks an object as one kind of ground.
class Surface final : public engine::Behaviour, public ISurface {
public:
    SurfaceType surface = SurfaceType::Dirt;

    SurfaceData GetSurfaceData(engine::Vec3) const override { return SurfaceLibrary::Get(surface); }

    static void Describe(engine::Type<Surface>&);
};

// Recognises the kind of ground where nobody has marked it.
struct SurfaceTypes {
    static SurfaceType FromName(std::string_view);         // "Concrete_Road"
    static SurfaceType Classify(const engine::Collider*);  // decides by the names of its material and its object
    static SurfaceType Classify(const engine::Collider*, int subMesh);  // decides by the texture if there is one
    static int SubMeshAt(const engine::Collider*, int triangle);
    static engine::Texture* ContactTexture(const engine::Collider*, int subMesh);

    // The average colour of the ground's picture. False: it has none, or it can't be read. Don't use `tint` then.
    static bool TryGroundTint(const engine::Collider*, engine::Colour& tint);
    static engine::Colour TintOf(const engine::Texture&);            // transparent: the texture can't be read
    static float WetnessAt(const SurfaceData&, engine::Vec3 point);  // the surface's own wetness, or that of a WetZone there
};

}  // namespace game
