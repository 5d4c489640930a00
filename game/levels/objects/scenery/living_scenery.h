#pragma once

#include <vector>

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "game/framework/util/budgets.h"
#include "game/levels/objects/after_run.h"

namespace engine {
class AnimationClip;
class Animator;
class AudioSource;
class Material;
class ParticleSystem;
class Texture;
}  // namespace engine

// Scenery that moves by itself. None of it is saved with a level.
namespace game {

// Scatters clouds where a map is green, the larger the bluer it is, and lets them drift south. If a level has many of
// these, only the first ones make clouds.
class CloudsGenerator final : public engine::Behaviour, public IBringsMore {
public:
    float density = 2;  // metres between rows, about
    std::vector<engine::Ref<engine::SceneObject>> prefabs;
    engine::Vec3 startPos, endPos{100, 0, 100};
    engine::Ref<engine::Texture> heightMap;  // its pixels must be readable

    const Budget* OneOfFew() const override { return &Budgets::kSkies; }

    void OnStart() override;
    void OnUpdate() override;
    void OnDestroy() override { skies_ -= std::exchange(hasClouds_, false); }
    static void Describe(engine::Type<CloudsGenerator>&);

private:
    static inline std::size_t skies_ = 0;
    bool hasClouds_ = false;
    AfterEachRun afterRun_;  // brings the clouds back, or they would all have drifted away by the next run
};

// Falls when something comes into its zone, and rises again after five seconds.
class FallingGateTrigger final : public engine::Behaviour {
public:
    engine::Ref<engine::Animator> animator;
    engine::Ref<engine::AnimationClip> fallClip, resetClip;  // the animator's states are named after these clips
    engine::Ref<engine::SceneObject> wall;                   // blocks the way while the gate is closed
    bool isTriggered = false;

    void PlaySecondAnimation();

    void OnStart() override;
    void OnTriggerEnter(engine::Collider&) override;
    static void Describe(engine::Type<FallingGateTrigger>&);

private:
    void Rise(float share);  // starts the animation at this share; 1: it stands upright at once

    AfterEachRun afterRun_;
};

// Shows several pictures one after another, on all objects with the same material.
class LightAnimator final : public engine::Behaviour {
public:
    float speed = 0;  // pictures a second
    engine::Ref<engine::Material> material;
    std::vector<engine::Ref<engine::Texture>> textures;

    void OnUpdate() override;
    static void Describe(engine::Type<LightAnimator>&);

private:
    float frameTime_ = 0;
};

// Breathes fire once, a second after a run begins.
class DragonFlame final : public engine::Behaviour {
public:
    std::vector<engine::Ref<engine::ParticleSystem>> flames;
    engine::Ref<engine::AudioSource> flameSfx;
    float flameEndTime = 0;  // seconds into the sound at which its tail begins
    bool particlePlaying = false;

    void OnStart() override;
    static void Describe(engine::Type<DragonFlame>&);

private:
    engine::Task<> Burst();
    void Burn(bool on);

    AfterEachRun afterRun_;
};

}  // namespace game
