#pragma once

#include <array>
#include <cstdint>

#include "engine/core/maths.h"

namespace engine {
class Transform;
}  // namespace engine

namespace game {

// Tells from which places one sees a truck over the coming second, if it drives on as it does. The cameras beside the track
// are chosen by it.
class Outlook {
public:
    using Vec3 = engine::Vec3;

    static constexpr float kQuickest = 60;  // degrees a second: what passes by more quickly blurs the picture

    explicit Outlook(const engine::Transform& truck);  // expects a truck without a body to stay where it is

    // The share of that second in which one sees the truck, standing there or flying along at an offset from it. Who stands in
    // something sees nothing, and who would have to swing round after it, little.
    float From(Vec3 eye) const;
    float Along(Vec3 offset) const;
    bool Loses(Vec3 eye) const;  // whether one loses sight of the truck now or soon, and not just behind a pole
    bool LosesAlong(Vec3 offset) const;

    static uint32_t HidingLayers();  // layers that hide the truck from view, even if cameras pass through them

private:
    static constexpr int kLooks = 6;

    bool Sees(Vec3 eye, int look) const;
    bool SeesFrom(Vec3 stand, int look) const;
    bool SeesAlong(Vec3 offset, int look) const;

    std::array<Vec3, kLooks> places_;  // places where the truck will be over the coming second
    engine::Quat turn_;
};

}  // namespace game
