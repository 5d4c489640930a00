#pragma once

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace game {

// Something that whirls up the clouds of dust it moves through. Every truck has one.
class DustDisturber final : public engine::Behaviour {
public:
    float radius = 5, strength = 1;  // metres
    engine::Vec3 velocity;           // its velocity in the last physics step

    void OnEnable() override;
    void OnDisable() override;
    void OnPhysics() override;

    static void Describe(engine::Type<DustDisturber>&);

private:
    engine::Vec3 lastPos_;
};

}  // namespace game
