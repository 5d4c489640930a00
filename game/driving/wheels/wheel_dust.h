#pragma once

#include <cmath>
#include <optional>

#include "engine/core/colour.h"
#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "game/driving/wheels/mud_splash.h"
#include "game/driving/wheels/wheel_clouds.h"

namespace engine {
class Collider;
}

namespace game {

class Wheel;
struct WheelContact;

// Dust from a wheel, smoke on hard ground, and the soil that the tread carries along.
class WheelDust {
public:
    WheelDust(Wheel& wheel, WheelContact& contact) : wheel_(wheel), contact_(contact), clouds_(wheel), mud_(wheel) {}

    void Initialise();
    void Raise();                                       // call it ten times a second
    void ReplayDust(float intensity, float roadSpeed);  // makes the dust of a wheel that a replay moves

    bool CanBurst() const;
    void EmitLandingDust(float impact, float fall);  // 0 to 1; m/s
    void EmitRampOffDust(float strength);

    void AdvanceSurfacePickup(float seconds);  // the tread takes soil along, and leaves it on hard ground
    float CarriedLift() const;                 // how much lighter the carried soil is than the ground, -1 to 1
    engine::Colour GroundMarkTint() const;

private:
    static constexpr float kLeastDust = 0.08f;  // intensity
    static float Standing(float roadSpeed) { return 1 - engine::Clamp01(std::abs(roadSpeed) * 0.125f); }
    struct RaisedDust {
        float amount;
        bool inContact;
    };
    void EnsureFrontDust();
    void ConfigureDust();
    RaisedDust FindRaisedDust() const;
    float ChurnedDust() const;
    void EmitDust();
    void EmitParticleDust(float standing, engine::Colour);
    void SprayInBends();
    void RaiseRolling(float roadSpeed);
    void EmitDirtSpray(engine::Vec3 side, float power);
    void RefreshGroundColor();
    engine::Colour LitGroundColor() const;
    engine::Colour ParticleColor() const;
    engine::Colour DustColor() const;  // like ParticleColor, with the dust's thickness as alpha

    Wheel& wheel_;
    WheelContact& contact_;
    WheelClouds clouds_;
    MudSplash mud_;

    // The original settings of the dust system, and the colours of its surroundings
    float dustBaseRate_ = 0, dustBaseSize_ = 0, dustBaseSpeed_ = 0, dustBaseLifetime_ = 0;
    engine::Colour dustBaseColor_ = engine::Colour::White(), groundColor_ = engine::Colour::White();
    engine::Colour dustLightTint_ = engine::Colour::White(), sceneHaze_{0.55f, 0.42f, 0.3f};
    engine::Ref<engine::Collider> tintedCollider_;  // the collider that groundTint_ belongs to
    std::optional<engine::Colour> groundTint_;      // the colour of the ground's texture, if it has one
    float sprayAccum_ = 0;  // fraction of a particle that is left over, and counts towards the next one
    engine::Colour carriedSurface_ = engine::Colour::White();
};

}  // namespace game
