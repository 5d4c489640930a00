#pragma once

#include "game/levels/objects/moving/previewed_data.h"

namespace game {

// Goes from one place near a centre to the next.
class RoamWithinRange final : public engine::Behaviour, public IPreviewable {
public:
    engine::Ref<engine::SceneObject> centerObject;
    float roamRange = 5;  // metres, times the centre's scale
    float speed = 2, rotationSpeed = 5;

    void PreviewUpdate() override;
    void PreviewReset() override;

    void OnStart() override;
    void OnUpdate() override;
    static void Describe(engine::Type<RoamWithinRange>&);

private:
    void Roam(float seconds);
    void PickTarget();

    engine::Vec3 targetPosition_, initialPosition_;  // the latter under its parent, which an editor may move
    engine::Quat initialRotation_;
};

// Keeps the distance that it had to its target at the start. Without a target it follows the main camera, if it is set to
// follow.
class FollowTarget final : public engine::Behaviour {
public:
    engine::Ref<engine::Transform> target;
    bool enable = false;

    void OnStart() override;
    void OnUpdate() override;
    static void Describe(engine::Type<FollowTarget>&);

private:
    engine::Vec3 playerOffset_;
};

}  // namespace game
