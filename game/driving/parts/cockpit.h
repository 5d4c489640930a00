#pragma once

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Material;
class Renderer;
}  // namespace engine

// What drivers see in front of them. The steering wheel and pedals follow the truck above them, or if there is none, the
// player's.
namespace game {

class TruckRoot;

class SteeringWheelController final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;

    Ref<engine::Transform> steeringWheel;  // none: the object that carries this component
    float maxSteeringWheelRotation = 720;  // degrees, at full lock
    engine::Vec3 rotationAxis = engine::Vec3::Forward();
    float rotationSmoothSpeed = 10;
    bool invertSteering = false;

    // Arrows that light up when the truck turns to their side.
    Ref<engine::Transform> leftArrow, rightArrow;
    Ref<engine::Material> arrowActiveMaterial, arrowNormalMaterial;
    bool animateArrows = true;
    float arrowThreshold = 0.05f;

    float angle = 0;

    void OnAwake() override;
    void OnLateUpdate() override;

    static void Describe(engine::Type<SteeringWheelController>&);

private:
    void Light(engine::Renderer* arrow, bool& lit, bool wanted) const;

    Ref<TruckRoot> car_;
    engine::Quat restRotation_;
    Ref<engine::Renderer> leftRenderer_, rightRenderer_;
    bool leftLit_ = false, rightLit_ = false;
};

enum class PedalType { Accelerator, Brake, Reverse };
void Describe(engine::Type<PedalType>&);

class IndividualPedalController final : public engine::Behaviour {
public:
    PedalType pedalType = PedalType::Accelerator;
    float maxRotationAngle = 30;
    engine::Vec3 rotationAxis = engine::Vec3::Right();
    float smoothSpeed = 8;
    bool invertRotation = false;

    void OnAwake() override;
    void OnLateUpdate() override;

    static void Describe(engine::Type<IndividualPedalController>&);

private:
    engine::Ref<TruckRoot> car_;
    engine::Quat restRotation_;
    float travel_ = 0;  // 0 to 1
};

// An arm of the driver. It stands at the elbow, beside the steering wheel, and reaches for the hand on that.
class DriverSleeve final : public engine::Behaviour {
public:
    void OnAwake() override;
    void OnLateUpdate() override;

    static void Describe(engine::Type<DriverSleeve>&);

private:
    engine::Ref<engine::Transform> wheel_;
    engine::Vec3 elbow_;
};

// Carries the dashboard on below the bonnet, or one would look past it into the nose of a truck whose windscreen begins high.
// It is lowered until it can't be seen through the glass, and off where the dashboard would hide it anyway.
class WindscreenCowl final : public engine::Behaviour {
public:
    void OnAwake() override;

    static void Describe(engine::Type<WindscreenCowl>&);
};

// On the place of the driver's eyes. Where that lies on top of a beast, without a cab, the object Dashboard is off: it is
// there only for who looks from this seat.
class OpenSeat final : public engine::Behaviour {
public:
    void OnAwake() override;
    void OnLateUpdate() override;

    static void Describe(engine::Type<OpenSeat>&);

private:
    engine::Ref<engine::SceneObject> dashboard_;  // none if the dashboard is in a cab, where everybody sees it
};

}  // namespace game
