#pragma once

#include <array>

#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "engine/scene/scene_object.h"

namespace game {

class TruckRoot;
class Water;

// Makes a truck's wheels push waves, splash and throw up spray in water. It only needs the positions of the wheels, so
// trucks of replays and other players do it, too. It has no effect on physics.
class Wading {
public:
    explicit Wading(TruckRoot& truck) : truck_(truck) {}
    ~Wading();
    Wading(const Wading&) = delete;

    void Update();  // each frame

private:
    struct Tyre {
        // The object that presses the tyre's trough into the water, seen only by the water's own camera
        engine::Ref<engine::SceneObject> trough;
        bool isWet = false;
        engine::Vec3 before;
    };

    void Enter(Water&, engine::Vec3 at, engine::Vec3 velocity) const;
    void Push(Water&, Tyre&, const engine::Transform& wheel, float radius) const;
    void Spray(Water&, int wheel, engine::Vec3 at, engine::Vec3 velocity) const;

    TruckRoot& truck_;
    std::array<Tyre, 4> tyres_;
};

}  // namespace game
