#pragma once

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace game {

// Follows a truck from behind and above.
class CameraFollow final : public engine::Behaviour {
public:
    engine::Ref<engine::Transform> target;
    float distance = 9, height = 3.6f, LookAtHeight = 1.4f;  // metres
    bool freeRotation = false;                               // stays where it looks from while the truck spins

    void OnLateUpdate() override;

    static void Describe(engine::Type<CameraFollow>&);

private:
    engine::Vec3 behind{0, 0, -1}, swing;
};

struct Cameras {
    // For all cameras that follow.
    static void SetFollow(bool freeRotation, engine::Transform& target, float smoothTime);
};

}  // namespace game
