#pragma once

#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Body;
class Material;
class Renderer;
}  // namespace engine

// Visible tracks and wheels, for templates that use them.
namespace game {

// Runs the bumps of a tank's track along with its speed, whichever way it drives.
class TreadMovement final : public engine::Behaviour {
public:
    engine::Ref<engine::Body> tankRigidbody;
    engine::Ref<engine::Renderer> treadRenderer;
    float normalMapSpeedMultiplier = 0.1f;  // how far the picture moves for each metre, in pictures
    engine::Vec2 normalMapOffset;

    void OnAwake() override;
    void OnUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<TreadMovement>&);

private:
    engine::Ref<engine::Material> treadMaterial_;
};

// Blows its mesh up without end, from Initialise on. Hard edges stay closed.
class WheelDeformation final : public engine::Behaviour {
public:
    void Initialise();

    void OnUpdate() override;

    static void Describe(engine::Type<WheelDeformation>&);

private:
    std::vector<engine::Vec3> finalNormals_;  // equal for all vertices at the same place
};

}  // namespace game
