#pragma once

#include <array>

#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "engine/scene/scene_object.h"

namespace game {

class TruckRoot;
class Water;

// What a truck does to water: its wheels push waves, splash as they dip in, and throw up spray as they roll. It asks only where
// the wheels are, so trucks of replays and of other players wade too. Nothing here touches physics.
class Wading {
public:
    explicit Wading(TruckRoot& truck) : truck_(truck) {}
    ~Wading();
    Wading(const Wading&) = delete;

    void Update();  // each frame

private:
    struct Tyre {
        engine::Ref<engine::SceneObject> trough;  // what the water's own camera sees of it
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
