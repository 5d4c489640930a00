#pragma once

#include <vector>

#include "engine/core/maths.h"
#include "engine/core/object.h"

namespace engine {
class ParticleSystem;
class Transform;
}  // namespace engine

namespace game {

class Wheel;

// The mud that a wheel splashes, at any detail.
class MudSplash {
public:
    explicit MudSplash(Wheel& wheel) : wheel_(wheel) {}

    void Update();  // call it ten times a second

private:
    void Load();

    struct Part {
        engine::Ref<engine::ParticleSystem> system;
        engine::Vec2 speed, size, life;  // the least and the greatest value, as they were loaded
    };

    Wheel& wheel_;
    engine::Ref<engine::Transform> root_;
    std::vector<Part> parts_;
    bool loaded_ = false;
    double lastSplash_ = -1;
};

}  // namespace game
