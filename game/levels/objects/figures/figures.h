#pragma once

#include <vector>

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"

namespace engine {
class AudioClip;
class AudioSource;
class ConfigurableJoint;
}  // namespace engine

// Animates the figures that ride on trucks.
namespace game {

// Swings a zombie's arms, by turns a little, and high with a growl. If it isn't on a truck, it does nothing by itself.
class ZombieArmMovement final : public engine::Behaviour {
public:
    std::vector<engine::Ref<engine::ConfigurableJoint>> armMovers;
    std::vector<engine::Ref<engine::AudioClip>> zombieGrowls;
    engine::Ref<engine::AudioSource> zombieSFX;

    void MoveHand(int = 0);

    void OnStart() override;
    static void Describe(engine::Type<ZombieArmMovement>&);

private:
    engine::Task<> Swing(float direction, float highLimit);
    void Growl();
    void ClearGrowl();

    engine::Ref<engine::AudioClip> previousClip_;
    int counter_ = 0;
};

// Follows the camera with its eyes, and now and then looks ahead.
class ZombieEyes final : public engine::Behaviour {
public:
    std::vector<engine::Ref<engine::Transform>> eyes;
    engine::Ref<engine::Transform> eyeTarget;  // moves below the camera. Created if it is missing
    float lookAtDelay = 1.5f, maxAngle = 130;

    void OnStart() override;
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<ZombieEyes>&);

private:
    void PlaceTarget();

    std::vector<engine::Quat> originalRotations_;
    engine::Ref<engine::SceneObject> ownTarget_;
    float lookAtTimer_ = 0, looksAheadFor_ = 0;  // seconds
};

// Tells the material of a mane how fast the body below it goes, and which way.
class LionHair final : public engine::Behaviour {
public:
    void OnStart() override { Call(&LionHair::Refresh, 0, 1); }
    static void Describe(engine::Type<LionHair>&);

private:
    void Refresh();
};

}  // namespace game
