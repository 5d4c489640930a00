#pragma once

#include <optional>
#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Renderer;
}

namespace game {

class Wheel;

enum class SteerSide { Left, Right };
void Describe(engine::Type<SteerSide>&);

// An axle that one sees: its arms and tie rod follow the wheels' steering, and it can be made wider.
class AxleSteeringRig final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;

    struct ColorSlot {  // tells a renderer's shader which of the axle's colours it takes
        Ref<engine::Renderer> target;
        int slot = 0;

        static void Describe(engine::Type<ColorSlot>&);
    };
    struct SteeredPart {
        Ref<engine::Transform> target;
        SteerSide side = SteerSide::Left;
        float angleScale = 1;
        Vec3 localAxis = Vec3::Up();
        float slideRadius = 0;  // length of the arm that pushes it; 0: it only turns
        Vec3 slideAxis = Vec3::Right();

        engine::Quat restRotation;
        Vec3 restPosition;
        bool restCaptured = false;

        static void Describe(engine::Type<SteeredPart>&);
    };

    std::vector<ColorSlot> colorSlots;
    std::vector<Ref<engine::Transform>> housingParts, widthParts;  // widening moves both, and stretches the first
    Vec3 widthAxis = Vec3::Right();
    Ref<Wheel> leftWheel, rightWheel;
    std::vector<SteeredPart> parts;
    float followSpeed = 540;  // degrees a second; 0: at once

    void WireWheels(Wheel* left, Wheel* right);  // each steered part follows the nearer wheel
    void SetWidth(float multiplier);             // `multiplier`: times the width at rest
    static engine::Transform* RearAxle(const engine::Transform& truck);

    void OnAwake() override;
    void OnLateUpdate() override;

    static void Describe(engine::Type<AxleSteeringRig>&);

private:
    struct Rest {
        Vec3 position, scale;
    };

    void CaptureSteeredRest();
    Vec3 Widened(Vec3 position) const;
    void Place(const SteeredPart&) const;

    float leftAngle_ = 0, rightAngle_ = 0;  // the angles that are shown now
    float widthMultiplier_ = 1;
    std::vector<Rest> housingRest_, widthRest_;
    bool widthRestCaptured_ = false;
};

}  // namespace game
