#pragma once

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

// Things that give way as a whole under a load, and spring back. Only their transforms move.
namespace game {

// How far an object is pushed out of its place. It springs back.
class Give {
public:
    struct Pose {
        float dip = 0;               // metres
        float tiltX = 0, tiltZ = 0;  // degrees
    };

    void Capture(const engine::Transform& atRest);
    void Approach(engine::Transform&, Pose, float share);
    bool Return(engine::Transform&, float share);  // true: it is back, exactly

private:
    engine::Vec3 restPosition_;
    engine::Quat restRotation_;
    Pose now_;
};

// A component beside a DamageTarget that wheels ride on: dips and leans towards the load while that lasts.
class ImpactReactor final : public engine::Behaviour {
public:
    // All reactors share these settings, for tuning.
    static inline float dipAmount = 0.02f, leanAngle = 1.2f;    // metres, degrees
    static inline float reactSpeed = 14, springBackSpeed = 7;   // a second
    static inline float loadReference = 6, holdWindow = 0.08f;  // the load at which a panel gives way fully; seconds

    void React(engine::Vec3 worldPoint, float force);

    void OnAwake() override;
    void OnUpdate() override;
    void OnCollisionStay(const engine::Collision&) override;

    static void Describe(engine::Type<ImpactReactor>&);

private:
    Give give_;
    Give::Pose target_;
    double lastReact_ = -999;
};

}  // namespace game
