#pragma once

#include <array>

#include "engine/core/maths.h"
#include "engine/core/object.h"

namespace engine {
class Collider;
}

namespace game {

// What a wheel's last physics step found where the tyre meets the ground. The wheel's parts write it; everybody else reads
// it as `wheel.contact`.
// Metres, m/s, newtons, rad/s; angles in degrees.
struct WheelContact {
    using Vec3 = engine::Vec3;

    static constexpr int kRaySlots = 9;  // as many as GroundRays may have

    bool onGroundDown = false;
    float hits = 0;  // rays that met the ground
    bool hasContact = false, contactFromCenter = false;
    Vec3 contactPoint, contactNormal;  // from the middle ray if that hit, else from the last ray that did
    engine::Ref<engine::Collider> hitDownCollider;
    int hitDownLayer = 0;
    Vec3 hitDownPoint, hitDownNormal;
    float hitDownDistance = 0;
    std::array<int, kRaySlots> hitLayer{};  // for each ray, the layer that it hit; 0: none

    float compression = 0;  // 0: the tyre just touches; up to its diameter
    Vec3 roadForce, tireForce, suspensionForce;
    float normalForce = 0;  // load on the tyre
    float fx = 0, fy = 0;
    float absangularVelocity = 0;
    // longitudinalSlip and lateralSlip: 1 is the best grip
    float slipRatio = 0, slipAngle = 0, longitudinalSlip = 0, lateralSlip = 0;
    float idealSlipRatio = 0.5f, idealSlipAngle = 25;
    // m/s: over the ground ahead, over the ground sideways, and of the tread
    float wheelRoadVelo = 0, wheelRoadVeloLat = 0, wheelTireVelo = 0;
    float slipAmount = 0;
    float dustIntensity = 0;  // 0 to 1
    float carriedLoad = 0;    // soil on the tread, 0 to 1

    // ---- What the parts hand on within a step ----
    Vec3 centre, outward;  // the middle of the tyre; the direction of the axle, away from the truck
    Vec3 flatForward, flatRight;
    Vec3 groundVelocity;  // velocity of the body at the point where the ray hit
    float normalVelocity = 0, angleMultiplier = 0;
    Vec3 forwardNormal, rightNormal;  // directions of the tread along the ground
};

}  // namespace game
