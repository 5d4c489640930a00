#pragma once

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "game/levels/objects/moving/previewed_data.h"

namespace game {

// Keeps turning its object.
class RotateObject final : public engine::Behaviour, public IPreviewable {
public:
    engine::Vec3 direction{1, 0, 0};  // multiplied with the speed, this gives degrees a second about each axis
    float speed = 2;
    bool inWorld = false;  // about the world's axes, not its own

    void PreviewUpdate() override;
    void PreviewReset() override;

    void OnStart() override;
    void OnUpdate() override;
    static void Describe(engine::Type<RotateObject>&);

private:
    void Turn(float seconds) const;

    engine::Quat initialRotation_;
};

}  // namespace game
