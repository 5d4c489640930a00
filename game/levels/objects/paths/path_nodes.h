#pragma once

#include <string>
#include <vector>

#include "engine/scene/behaviour.h"

namespace engine {
class AudioClip;
class AudioSource;
class ParticleSystem;
}  // namespace engine

// Components that belong to an ObjectMovement: on the points of its path, and on the moving object itself.
namespace game {

class ObjectMovement;

class NodeBehavior final : public engine::Behaviour {
public:
    engine::Ref<engine::AudioClip> soundClip;
    engine::Ref<engine::ParticleSystem> particleEffect;
    float newSpeedValue = 50;  // speed for movers that arrive at this node
    engine::Ref<engine::SceneObject> propellerObject;
    std::vector<std::string> animationNames;  // states of its animator
    float propellerRotationSpeed = 1000;

    void OnObjectReach(ObjectMovement&);

    void OnStart() override;
    static void Describe(engine::Type<NodeBehavior>&);

private:
    engine::Ref<engine::AudioSource> audioSource_;
};

// Calls a method by name on the behaviours of another object.
class NodeEventTrigger final : public engine::Behaviour {
public:
    engine::Ref<engine::SceneObject> targetObject;
    std::string triggerMethodName;

    void TriggerEvent() const;
    static void Describe(engine::Type<NodeEventTrigger>&);
};

class CarTireAnimation final : public engine::Behaviour {
public:
    engine::Ref<engine::Transform> frontLeftTire, frontRightTire, rearLeftTire, rearRightTire;
    float maxTurnAngle = 30;

    void OnUpdate() override;
    static void Describe(engine::Type<CarTireAnimation>&);
};

// A rotor somewhere below a helicopter.
class PropellerRotation final : public engine::Behaviour {
public:
    float baseRotationSpeed = 1000, rotationSpeed = 1000;  // degrees a second: at top speed, and now

    void OnUpdate() override;
    static void Describe(engine::Type<PropellerRotation>&);
};

}  // namespace game
