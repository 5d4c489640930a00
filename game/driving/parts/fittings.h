#pragma once

#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "game/driving/damage/body_anchors.h"

namespace engine {
class Body;
class Material;
class MeshRenderer;
class Projector;
class Texture;
}  // namespace engine

// Parts that only some trucks have. None of them changes how the truck drives.
namespace game {

class DamageTarget;

// A component on a chassis: keeps its tracks around the wheels, and runs their picture along as it drives.
class TankTracks final : public engine::Behaviour {
public:
    engine::Ref<engine::MeshRenderer> tracks;
    engine::Vec2 position;  // offset of the tracks' picture

    void OnAwake() override;
    void OnUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<TankTracks>&);

private:
    void LieOnWheels();

    float wheelbase_ = 0;  // metres, when it was first seen
    engine::Ref<engine::Body> body_;
    engine::Ref<engine::Material> material_;
};

// An antenna that whips: its tip is a free body on a spring, and the rod looks at it. It sinks in with the metal that it
// stands on, falls with it, and is back after a repair.
class AntennaSpring final : public engine::Behaviour {
public:
    engine::Ref<engine::Transform> springTarget, springObj, geoParent;  // where the tip rests; the tip; the rod
    float drag = 2.5f, springForce = 80;

    void OnStart() override;
    void OnPhysics() override;

    static void Describe(engine::Type<AntennaSpring>&);

private:
    void FindFooting();
    void FollowFooting();
    void FallOver() const;

    engine::Ref<engine::Body> springRB_;
    engine::Ref<DamageTarget> metal_;  // the sheet metal that the fitting stands on; none: nothing below it can dent
    BodyAnchor foot_;
    engine::Vec3 place_;  // its position while nothing is damaged
};

// A painted shadow straight below the truck, for when it has no real one: while the sun casts no shadows of trucks, only the
// player's truck can have a ProjectedShadow, and all others would seem to float.
class TruckShadow final : public engine::Behaviour {
public:
    std::vector<engine::Ref<engine::Texture>> shadows;  // named by the wheels they show: "FLFRBLBR"
    engine::Ref<engine::Projector> projector;
    engine::Ref<engine::Material> playerMaterial, competitorMaterial;

    void Initialise(bool player);
    void UpdateShadow(bool FL, bool FR, bool BL, bool BR);

    void OnAwake() override;
    void OnLateUpdate() override;
    void OnDisable() override;

    static void Describe(engine::Type<TruckShadow>&);

private:
    engine::Ref<engine::MeshRenderer> frame_;  // the frame of the truck
};

// Marks where a truck's horn is. It makes no sound.
class TruckHornAction final : public engine::Behaviour {
public:
    static void Describe(engine::Type<TruckHornAction>&);
};

}  // namespace game
