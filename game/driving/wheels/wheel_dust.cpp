#include "game/driving/wheels/wheel_dust.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/core/random.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/render/light.h"
#include "engine/render/particles.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/effects/volumetric_dust.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/ground_rays.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/rendering/skidmarks.h"

using namespace engine;

namespace game {

namespace {

const LayerSet kLooseGround{"Ground"};  // wheels raise dust only on these layers
// Wheel turns until the tread is full of dirt, and until it is clean again
constexpr float PickupRevolutions = 1.5f, ScrubRevolutions = 6;
constexpr float kFade = 0.1f;  // intensity that is lost in a tick of 0.1 s
constexpr float kTurn = 2 * std::numbers::pi_v<float>;
constexpr Colour kDamageSmoke{0.12f, 0.12f, 0.13f}, DustTan{0.55f, 0.42f, 0.3f};

float Brightest(Colour c) { return std::max({c.r, c.g, c.b}); }
float Mean(Colour c) { return (c.r + c.g + c.b) / 3; }
Colour Sum(Colour a, Colour b) { return {a.r + b.r, a.g + b.g, a.b + b.b}; }
Vec3 Flat(Vec3 v) { return {v.x, 0, v.z}; }

// Light shines through what floats: it is paler than the ground that it came from.
Colour Floating(Colour ground) { return Lerp(ground, Colour{0.78f, 0.72f, 0.64f}, 0.45f); }

// The colour that the light of the scene gives to white dust.
Colour LightTint() {
    const Light* const sun = Lighting::Sun();
    const Colour light = sun ? sun->tint * Clamp01(sun->intensity) : Colour{0.5f, 0.5f, 0.5f};
    const Colour all = Sum(Lighting::Sky().side, light);
    const float most = Brightest(all);
    if (most < 0.3f) return Colour::White();
    return (all * (1 / std::max(most, 1.f))).WithAlpha(1);
}

Colour SceneHaze() {
    const Colour haze = Lighting::Haze().on ? Lighting::Haze().colour : Lighting::Sky().side;
    return Brightest(haze) > 0.05f ? haze.WithAlpha(1) : DustTan;
}

}  // namespace

// ---- Setting up

void WheelDust::Initialise() {
    EnsureFrontDust();
    ConfigureDust();
}

void WheelDust::EnsureFrontDust() {
    if (wheel_.dust || !wheel_.carController) return;
    for (const Wheel* other : wheel_.carController->GetAll<Wheel>(Where::Below, Inactive::Include)) {
        if (!other->dust) continue;
        const Transform& from = other->dust->GetTransform();
        SceneObject& copy = Instantiate(other->dust->GetObject(), &wheel_.GetTransform());
        copy.GetTransform().SetLocalPose(from.LocalPosition(), from.LocalRotation());
        copy.SetName("Particle System " + std::string(NameOf(wheel_.wheelPos)));
        wheel_.dust = copy.Get<ParticleSystem>();
        return;
    }
}

void WheelDust::ConfigureDust() {
    dustLightTint_ = LightTint();
    sceneHaze_ = SceneHaze();
    if (!wheel_.dust) return;
    ParticleSettings& s = wheel_.dust->Settings();
    if (dustBaseLifetime_ == 0) {
        dustBaseRate_ = s.rate.high;
        dustBaseSize_ = s.size.high;
        dustBaseSpeed_ = s.startSpeed.high;
        dustBaseLifetime_ = s.life.high;
        dustBaseColor_ = groundColor_ = s.colour.high;
    }
    s.most = 320;
    s.turn = {0, 360};
    s.spin = {-45, 45};
    s.colourOverLife.alphas = {{0, 0}, {1, 0.08f}, {0.9f, 0.35f}, {0.35f, 0.65f}, {0, 0.88f}};
    s.sizeOverLife.keys = {
        {0, 0.35f, 1.8f, 1.8f}, {0.25f, 0.8f, 1.5f, 1.5f}, {0.6f, 1.2f, 1.7f, 1.7f}, {1, 2.1f, 2.2f, 2.2f}};
    s.maxSpeed = 2.5f;
    s.dampening = 0.2f;
    s.inherited = 0.35f;
    s.emits = false;

    // Dust comes from all around the tyre: from a ring whose axis is the wheel's own.
    const Transform& place = wheel_.dust->GetTransform();
    const Vec3 axle = place.DirectionToLocal(wheel_.GetTransform().Right());
    s.from = {.kind = Birthplace::Kind::Ring,
              .place = place.PointToLocal(wheel_.GetTransform().Position()),
              .turn = Quat::FromTo(Vec3::Forward(), axle).Angles(),
              .radius = 1.05f * wheel_.radius,
              .thickness = 0.25f};
}

// ---- Colours

void WheelDust::RefreshGroundColor() {
    if (Collider* const ground = contact_.hitDownCollider.Get(); ground != tintedCollider_.Get()) {
        tintedCollider_ = ground;
        Colour tint;
        groundTint_ = SurfaceTypes::TryGroundTint(ground, tint) ? std::optional(tint) : std::nullopt;
    }
    groundColor_ = groundTint_.value_or(wheel_.ground->Data().particleColor).WithAlpha(dustBaseColor_.a);
}

Colour WheelDust::LitGroundColor() const {
    return {groundColor_.r * 1.4f * dustLightTint_.r, groundColor_.g * 1.4f * dustLightTint_.g,
            groundColor_.b * 1.4f * dustLightTint_.b};
}

Colour WheelDust::ParticleColor() const {
    return wheel_.ground->IsHard() ? Colour::White() : Floating(Lerp(LitGroundColor(), sceneHaze_, 0.15f));
}

Colour WheelDust::DustColor() const {
    return ParticleColor().WithAlpha((0.65f * contact_.dustIntensity + 0.35f) * groundColor_.a);
}

// ---- Dust, ten times a second

void WheelDust::Raise() {
    mud_.Update();
    auto [amount, inContact] = FindRaisedDust();
    if (wheel_.damageDustIntensity > 0 && wheel_.body) {
        const float speed = wheel_.rimRide ? std::abs(wheel_.angularVelocity) * std::max(wheel_.rimRadius, 0.1f)
                                           : Length(wheel_.body->Velocity());
        const float smoke = wheel_.damageDustIntensity * Clamp01(speed / (wheel_.rimRide ? 12 : 6));
        if (smoke > 0.05f) amount = std::max(amount, smoke), inContact = true;
    }
    contact_.dustIntensity = inContact ? std::max(amount, contact_.dustIntensity - kFade) : 0;
    if (inContact) SprayInBends();
    EmitDust();
    if (contact_.onGroundDown && wheel_.HitLayerContains(kLooseGround)) RaiseRolling(contact_.wheelRoadVelo);
}

void WheelDust::RaiseRolling(float roadSpeed) {
    const SurfaceData& ground = wheel_.ground->Data();
    if (!VolumetricWheelDust::Active() || ground.IsHard() || ground.particleType != SurfaceParticle::Dust ||
        wheel_.ground->IsMuddy())
        return;
    RefreshGroundColor();
    clouds_.Roll(roadSpeed, ParticleColor());
}

WheelDust::RaisedDust WheelDust::FindRaisedDust() const {
    if (!contact_.onGroundDown) return {0, false};
    const bool loose = wheel_.HitLayerContains(kLooseGround);
    float amount = 0;
    if (wheel_.ground->IsHard()) {
        const auto [slide, spin] = Skidmarks::FxSlipAmounts(contact_.wheelRoadVeloLat, contact_.slipAmount);
        amount = std::max(slide, spin) * std::max(slide, spin);
        if (amount <= 0.01f && !loose) return {amount, false};
    } else {
        if (!loose) return {0, false};
        amount = ChurnedDust();
    }
    if (wheel_.carController->isCyclone || wheel_.carController->isLastResort) amount = 1;
    return {amount * Clamp01(contact_.normalForce / std::max(wheel_.RestingCornerMass() * 4.9f, 1.f)), true};
}

// On loose ground only a driven wheel digs, and most of all while it slides aside.
float WheelDust::ChurnedDust() const {
    const TruckRoot& truck = *wheel_.carController;
    const bool driven = truck.throttle > 0.05f || truck.throttleSign < 0 || truck.handbrake > 0.05f;
    if (!driven || contact_.slipAmount <= 7) return 0;
    const float aside = (std::abs(contact_.wheelRoadVeloLat) - 3) / 5;
    return Clamp01((contact_.slipAmount - 7) * 0.5f) * (0.25f + 0.75f * Clamp01(aside));
}

void WheelDust::EmitDust() {
    if (wheel_.dust) {
        ParticleSettings& s = wheel_.dust->Settings();
        s.emits = false;
        s.orbit = 0;
        s.maxSpeed = 2.5f;
    }
    if (contact_.dustIntensity < kLeastDust) return;
    RefreshGroundColor();
    const bool smokes = wheel_.damageDustIntensity > 0 && !wheel_.rimRide;
    const Colour colour = smokes ? kDamageSmoke.WithAlpha(groundColor_.a) : DustColor();
    if (VolumetricWheelDust::Active()) clouds_.Emit(contact_.dustIntensity, Standing(contact_.wheelRoadVelo), colour);
    else if (wheel_.dust && (smokes || !wheel_.ground->IsMuddy()))
        EmitParticleDust(Standing(contact_.wheelRoadVelo), colour);
}

void WheelDust::EmitParticleDust(float standing, Colour colour) {
    ParticleSettings& s = wheel_.dust->Settings();
    const float turning = contact_.wheelTireVelo / std::max(wheel_.radius, 0.01f);
    s.emits = true;
    s.colour = colour;
    s.rate = contact_.dustIntensity * 6 * dustBaseRate_;
    s.ratePerMetre = contact_.dustIntensity * 6;
    s.size = (1 + 1.2f * contact_.dustIntensity) * dustBaseSize_;
    s.startSpeed = 0.3f * dustBaseSpeed_;
    s.life = (1 + 1.2f * contact_.dustIntensity * standing) * dustBaseLifetime_;
    s.gravity = 0.12f - 0.13f * standing;
    s.from.roundsASecond = std::clamp(turning / kTurn, -6.f, 6.f);

    // A wheel that spins on the spot takes its dust round with it.
    const float held = 1 - std::min(std::abs(contact_.wheelRoadVelo) / 5, 1.f);
    const float whirl = held > 0.01f ? held * contact_.dustIntensity * std::clamp(turning, -35.f, 35.f) * 0.1f : 0;
    if (std::abs(whirl) <= 0.05f) return;
    s.orbit = whirl / kTurn;
    s.maxSpeed = 4;
}

// Wheels that turn at speed shovel dirt aside.
void WheelDust::SprayInBends() {
    const float steered = std::abs(wheel_.carController->steering), speed = Length(wheel_.body->Velocity());
    if (steered <= 0.2f || speed <= 2) return;
    const bool slides = std::abs(contact_.wheelRoadVeloLat) > 0.5f;
    const float way = slides                                ? std::copysign(1.f, contact_.wheelRoadVeloLat)
                      : wheel_.carController->steering >= 0 ? -1.f
                                                            : 1.f;
    EmitDirtSpray(Normalise(contact_.rightNormal) * way, steered * Clamp01(speed / 10));
}

void WheelDust::EmitDirtSpray(Vec3 side, float power) {
    if (wheel_.ground->IsHard() || wheel_.ground->Data().particleType == SurfaceParticle::None || wheel_.ground->IsMuddy())
        return;
    sprayAccum_ += (7 * power + 4) * 0.1f;
    const int count = int(sprayAccum_);
    sprayAccum_ -= float(count);
    if (count == 0) return;

    RefreshGroundColor();
    Random& dice = Random::Shared();
    const Vec3 ahead = Flat(wheel_.body->Velocity()), up = Vec3::Up();
    const bool pooled = VolumetricWheelDust::Active(), grass = wheel_.ground->Data().particleType == SurfaceParticle::Grass;
    for (int i = 0; i < count; i++) {
        const float high = float(dice.Share()), throws = 1.6f * power + 1.2f;
        const Vec3 out = Quat::AngleAxis(dice.Range(-16.f, 16.f), up) * side;
        const Vec3 place = wheel_.GetTransform().Position() + side * (0.5f * wheel_.radius) - up * (0.55f * wheel_.radius) +
                           out * (wheel_.radius * dice.Range(0.f, 0.35f)) + up * (high * wheel_.radius * 0.3f);
        const Vec3 velocity = out * (throws * (1.05f - 0.35f * high) * dice.Range(0.9f, 1.1f)) -
                              ahead * (0.4f * dice.Range(0.85f, 1.15f)) +
                              up * (throws * (0.8f * high + 0.45f) * dice.Range(0.9f, 1.1f));
        const float size = (power + 0.75f) * wheel_.radius, life = 1.2f * power + 1, alpha = 0.1f * power + 0.12f;
        if (pooled && grass)
            VolumetricWheelDust::EmitGrass({place, velocity, 0.35f * wheel_.radius, 0, life, 1, ParticleColor()});
        else if (pooled) VolumetricWheelDust::EmitChunk({place, velocity, size, 0.3f, life, alpha, ParticleColor()});
        else if (wheel_.dust)
            wheel_.dust->Emit(
                {place, velocity, ParticleColor().WithAlpha(alpha * VolumetricWheelDust::ALPHA_BOOST), size, life});
    }
}

void WheelDust::ReplayDust(float intensity, float roadSpeed) {
    contact_.dustIntensity = intensity;
    if (intensity < kLeastDust || wheel_.broken || !wheel_.carController || !VolumetricWheelDust::Active()) return;
    const auto hit =
        Physics::Raycast({wheel_.GetTransform().Position() + Vec3::Up() * wheel_.radius, -Vec3::Up()}, 2 * wheel_.radius,
                         {.layers = wheel_.layerMask, .except = &wheel_.carController->GetObject()});
    if (!hit) return;
    wheel_.ground->SampleSurface(*hit);
    RefreshGroundColor();
    const Vec3 forward = wheel_.GetTransform().Forward();
    contact_.flatForward = {forward.x, 0, forward.z};
    contact_.wheelTireVelo = roadSpeed;
    clouds_.Emit(intensity, Standing(roadSpeed), DustColor());
}

// ---- Bursts

// Judged by the last ground that the wheel touched, since its rays meet none as it leaves a ramp.
bool WheelDust::CanBurst() const { return wheel_.dust && dustBaseLifetime_ > 0 && kLooseGround.Has(contact_.hitDownLayer); }

void WheelDust::EmitLandingDust(float impact, float fall) {
    RefreshGroundColor();
    if (VolumetricWheelDust::Active() && !wheel_.ground->IsHard()) clouds_.Land(fall, ParticleColor());
    Random& dice = Random::Shared();
    const Vec3 centre = wheel_.GetTransform().Position() - Vec3::Up() * (0.7f * wheel_.radius);
    const Colour colour = LitGroundColor().WithAlpha((0.5f * impact + 0.4f) * groundColor_.a);
    for (int i = 0; i < int(4 * impact + 2); i++) {
        const float way = dice.Range(0.f, kTurn), speed = 3.5f * impact * float(dice.Share()) + 1.5f;
        if (VolumetricWheelDust::Active()) {
            const Vec3 out = Vec3{std::cos(way), 0.1f, std::sin(way)} * (2 * impact + 1.2f);
            VolumetricWheelDust::Emit(
                {centre, out, (0.2f * impact + 0.18f) * wheel_.radius, 2, 1, 0.35f * impact + 0.25f, ParticleColor()});
            continue;
        }
        wheel_.dust->Emit({.place = centre,
                           .velocity = Vec3{std::cos(way), 0.12f, std::sin(way)} * speed,
                           .colour = colour,
                           .size = (0.2f * impact + 0.25f) * dustBaseSize_,
                           .life = 0.8f * dustBaseLifetime_});
    }
}

void WheelDust::EmitRampOffDust(float strength) {
    RefreshGroundColor();
    Random& dice = Random::Shared();
    const Vec3 centre = wheel_.GetTransform().Position() - Vec3::Up() * (0.6f * wheel_.radius),
               back = -Normalise(Flat(wheel_.body->Velocity()));
    const Vec3 velocity = back * (4 * strength + 2) + Vec3::Up() * (2.5f * strength + 2);
    // Spread over the way of the last 0.2 s: puffs in a single place would form a ball that hides the truck.
    const Vec3 way = wheel_.body->Velocity() * -0.2f;
    if (VolumetricWheelDust::Active()) {
        const int count = int(6 * strength) + 4;
        for (int i = 0; i < count; i++)
            VolumetricWheelDust::Emit({.position = centre + way * (float(i) / float(count)) + dice.InSphere() * 0.3f,
                                       .velocity = velocity * dice.Range(0.4f, 1.f) + dice.InSphere() * 1.2f,
                                       .size = (0.4f * strength + 0.5f) * wheel_.radius,
                                       .growth = 3,
                                       .life = strength + 1.2f,
                                       .alpha = 0.2f,
                                       .color = ParticleColor()});
        return;
    }
    for (int i = 0; i < int(20 * strength) + 8; i++)
        wheel_.dust->Emit({.place = centre + way * dice.Range(0.f, 1.f) + dice.InSphere() * 0.3f,
                           .velocity = velocity * dice.Range(0.3f, 1.f) + dice.InSphere() * 1.5f,
                           .colour = ParticleColor().WithAlpha(0.1f * strength + 0.2f),
                           .size = (0.5f * strength + 0.8f) * dustBaseSize_,
                           .life = dustBaseLifetime_});
}

// ---- Soil on the tread

void WheelDust::AdvanceSurfacePickup(float seconds) {
    RefreshGroundColor();
    const float revolutions = std::abs(wheel_.angularVelocity) * seconds / kTurn;
    if (wheel_.ground->IsHard()) {
        contact_.carriedLoad = std::max(contact_.carriedLoad - revolutions / ScrubRevolutions, 0.f);
        return;
    }
    const float taken = revolutions / PickupRevolutions;
    carriedSurface_ = contact_.carriedLoad > 0.001f ? Lerp(carriedSurface_, LitGroundColor(), taken) : LitGroundColor();
    contact_.carriedLoad = std::min(contact_.carriedLoad + taken, 1.f);
}

float WheelDust::CarriedLift() const {
    return std::clamp(contact_.carriedLoad * (Mean(carriedSurface_) - Mean(LitGroundColor())), -1.f, 1.f);
}

Colour WheelDust::GroundMarkTint() const { return Lerp(LitGroundColor(), carriedSurface_, contact_.carriedLoad); }

}  // namespace game
