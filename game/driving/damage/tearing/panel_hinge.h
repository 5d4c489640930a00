#pragma once

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Body;
}

namespace game {

// A piece of bodywork that still hangs by one edge. It flaps, wears out with every blow and every full swing, and breaks
// away in the end.
class PanelHinge final : public engine::Behaviour {
public:
    using Vec3 = engine::Vec3;

    // All in the panel's space: the middle of the seam, the line it turns about, and the way from there into the panel.
    void Init(engine::Body& truck, Vec3 seam, Vec3 axis, Vec3 bulk, int hitsToBreak);
    Vec3 Seam() const { return seam_; }
    Vec3 Axis() const { return axis_; }
    Vec3 Bulk() const { return bulk_; }
    void Hit(float impulse);
    void BreakAway();

    void OnPhysics() override;

    static void Describe(engine::Type<PanelHinge>&);

private:
    void Wear(float amount);

    engine::Ref<engine::Body> truck_;
    Vec3 seam_, axis_, bulk_;
    float _strength = 0, _initialStrength = 0;
    float _baseSpring = 0, _baseDamper = 1, _baseLimitMax = 70, _kickScale = 1;
    double _spawnedAt = 0;
    bool _broken = false, _flapExtended = false;
};

// Gives a piece of bodywork that flies off its collider and its speed: away from the truck, and along with the blow.
void LaunchBreakaway(engine::SceneObject& piece, const engine::Body* truck, engine::Vec3 impact);

}  // namespace game
