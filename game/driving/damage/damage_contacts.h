#pragma once

#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class AudioSource;
class Mesh;
class ParticleSystem;
}  // namespace engine

// Small components for templates: they hand contacts on, or make them heard and seen.
namespace game {

class DamageTarget;

// Added to the body of a loose thing by its DamageTargets: passes its contacts on to targets that weren't hit themselves.
class DamageTargetCollisionProxy final : public engine::Behaviour {
public:
    void AddReceiver(DamageTarget&);

    void OnCollisionEnter(const engine::Collision&) override;
    void OnCollisionStay(const engine::Collision&) override;
    void OnCollisionExit(const engine::Collision&) override;

    static void Describe(engine::Type<DamageTargetCollisionProxy>&);

private:
    void Forward(const engine::Collision&, void (DamageTarget::*event)(const engine::Collision&));

    std::vector<engine::Ref<DamageTarget>> receivers_;
};

// Whatever hits this hits all of the targets, however often.
class DamageTargetParent final : public engine::Behaviour {
public:
    std::vector<engine::Ref<DamageTarget>> targets;

    void OnCollisionEnter(const engine::Collision&) override;

    static void Describe(engine::Type<DamageTargetParent>&);
};

// Plays the clip of one of the sources on its object and below, at most five times a second.
class DamageSound final : public engine::Behaviour {
public:
    void Play(float damage);  // 10 and more is as loud as it gets

    void OnStart() override;

    static void Describe(engine::Type<DamageSound>&);

private:
    std::vector<engine::Ref<engine::AudioSource>> audioSources_;
    double lastPlay_ = 0;
};

// Sounds when something hits or enters it, and throws sparks when that is metal.
class DamageTrigger final : public engine::Behaviour {
public:
    engine::Ref<engine::ParticleSystem> spark;
    engine::Ref<DamageSound> damageSound;
    bool onGround = false;  // whether it touches anything

    void CollisionEnter(const engine::Collision&);  // makes the sparks, but no sound
    // distance to the nearest corner of the mesh
    static float ClosestDistance(engine::Vec3 position, const engine::Mesh&, const engine::Transform&);

    void OnTriggerEnter(engine::Collider&) override;
    void OnCollisionEnter(const engine::Collision&) override;
    void OnCollisionStay(const engine::Collision&) override { onGround = true; }
    void OnCollisionExit(const engine::Collision&) override { onGround = false; }

    static void Describe(engine::Type<DamageTrigger>&);

private:
    void TurnOffSpark();
};

// Tells damage triggers on this object and above it about contacts of this object.
class RegionDamageTriggerMessage final : public engine::Behaviour {
public:
    void OnCollisionEnter(const engine::Collision&) override;
    void OnCollisionExit(const engine::Collision&) override;

    static void Describe(engine::Type<RegionDamageTriggerMessage>&);
};

}  // namespace game
