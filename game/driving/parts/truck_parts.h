#pragma once

#include <span>
#include <vector>

#include "engine/scene/behaviour.h"

namespace engine {
class Body;
class Collider;
class Material;
class ParticleSystem;
class Renderer;
}  // namespace engine

// The three bodies of a truck: chassis, front axle and back axle.
namespace game {

// The chassis of a truck. In the garage it can become transparent, so that players see the parts inside.
class TruckChassis final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;

    static constexpr float GhostAlpha = 0.05f;

    Ref<engine::SceneObject> graphics, upgrades;
    std::vector<Ref<engine::Renderer>> chassisMaterialChanges;  // the parts that become transparent if no others are given

    // Materials without "_GhostAlpha" stay as they are.
    void ChangeToTransparent() { ChangeToTransparent(chassisMaterialChanges); }
    void ChangeToTransparent(std::span<const Ref<engine::Renderer>>);
    void ChangeToOpaque();  // makes all transparent parts solid again

    void OnDestroy() override;

    static void Describe(engine::Type<TruckChassis>&);

private:
    struct Ghost {
        Ref<engine::Renderer> renderer;
        std::vector<Ref<engine::Material>> original, fade;
        bool applied = false;
    };

    Ghost* GhostOf(engine::Renderer&);  // nullptr: this renderer can't become transparent

    std::vector<Ghost> ghosts_;
    std::vector<Ref<engine::Material>> ghostMaterials_;
};

// The base of both axles. It slows down when another truck's wheel grinds against it.
class TruckAxle : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;

    Ref<engine::Transform> centerOfMass, suspensionPivotLeft, suspensionPivotRight;
    Ref<engine::Body> rb;

    void OnAwake() override;
    void OnUpdate() override;
    void OnCollisionStay(const engine::Collision&) override;

    static void Describe(engine::Type<TruckAxle>&);

private:
    int layer_ = -1;  // the layer that wheels are on
};

class TruckFront final : public TruckAxle {
public:
    bool hasRigidbody = true;  // false: the back body carries the front wheels too

    static void Describe(engine::Type<TruckFront>&);
};

class TruckBack final : public TruckAxle {
public:
    Ref<engine::ParticleSystem> leftParticle, rightParticle;  // dust of the rear wheels
    Ref<engine::Collider> leftCollider;                       // tells the sides apart

    static void Describe(engine::Type<TruckBack>&);
};

// Takes speed from both axles when its collider runs into a wall or debris.
class Slow final : public engine::Behaviour {
public:
    engine::Ref<engine::Body> front, back;

    void OnCollisionEnter(const engine::Collision&) override;

    static void Describe(engine::Type<Slow>&);
};

}  // namespace game
