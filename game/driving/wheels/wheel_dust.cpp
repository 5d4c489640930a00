// What a wheel throws up: dust, and smoke on hard ground; and the soil that its tread carries along.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/core/random.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/light.h"
#include "engine/render/particles.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/effects/volumetric_dust.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/rendering/skidmarks.h"

using namespace engine;

namespace game {
namespace {

constexpr int kLooseGround = 10;                                 // the layer that gives dust
constexpr float PickupRevolutions = 1.5f, ScrubRevolutions = 6;  // until the tread is full, and clean again
constexpr float kFade = 0.1f;                                    // intensity that is lost in a tick of 0.1 s
constexpr float kTurn = 2 * std::numbers::pi_v<float>;
constexpr Colour kDamageSmoke{0.12f, 0.12f, 0.13f}, DustTan{0.55f, 0.42f, 0.3f};

float Brightest(Colour c) { return std::max({c.r, c.g, c.b}); }
float Mean(Colour c) { return (c.r + c.g + c.b) / 3; }
Colour Sum(Colour a, Colour b) { return {a.r + b.r, a.g + b.g, a.b + b.b}; }
Vec3 Flat(Vec3 v) { return {v.x, 0, v.z}; }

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

void Wheel::EnsureFrontDust() {
    if (dust || !carController) return;
    for (const Wheel* other : carController->GetAll<Wheel>(Where::Below, Inactive::Include)) {
        if (!other->dust) continue;
        const Transform& from = other->dust->GetTransform();
        SceneObject& copy = Instantiate(other->dust->GetObject(), &GetTransform());
        copy.GetTransform().SetLocalPose(from.LocalPosition(), from.LocalRotation());
        copy.SetName("Particle System " + std::string(NameOf(wheelPos)));
        dust = copy.Get<ParticleSystem>();
        return;
    }
}

void Wheel::ConfigureDust() {
    dustLightTint_ = LightTint();
    sceneHaze_ = SceneHaze();
    if (!dust) return;
    ParticleSettings& s = dust->Settings();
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

    // From all around the tyre: a ring whose axis is the wheel's own.
    const Transform& place = dust->GetTransform();
    const Vec3 axle = place.DirectionToLocal(GetTransform().Right());
    s.from = {.kind = Birthplace::Kind::Ring,
              .place = place.PointToLocal(GetTransform().Position()),
              .turn = Quat::FromTo(Vec3::Forward(), axle).Angles(),
              .radius = 1.05f * radius,
              .thickness = 0.25f};
}

// ---- Colours

void Wheel::RefreshGroundColor() {
    if (Collider* const ground = hitDownCollider.Get(); ground != tintedCollider_.Get()) {
        tintedCollider_ = ground;
        Colour tint;
        groundTint_ = SurfaceTypes::TryGroundTint(ground, tint) ? std::optional(tint) : std::nullopt;
    }
    groundColor_ = groundTint_.value_or(groundData_->particleColor).WithAlpha(dustBaseColor_.a);
}

Colour Wheel::LitGroundColor() const {
    return {groundColor_.r * 1.4f * dustLightTint_.r, groundColor_.g * 1.4f * dustLightTint_.g,
            groundColor_.b * 1.4f * dustLightTint_.b};
}

Colour Wheel::ParticleColor() const { return GroundIsHard() ? Colour::White() : Lerp(LitGroundColor(), sceneHaze_, 0.15f); }

Colour Wheel::DustColor() const { return ParticleColor().WithAlpha((0.65f * dustIntensity + 0.35f) * groundColor_.a); }

// ---- Dust, ten times a second

void Wheel::CalcSkidmarks() {
    if (broken || noEmission) return CancelCalls();
    UpdateMudSplash();
    auto [amount, inContact] = FindRaisedDust();
    if (damageDustIntensity > 0 && body) {
        const float speed = rimRide ? std::abs(angularVelocity) * std::max(rimRadius, 0.1f) : Length(body->Velocity());
        const float smoke = damageDustIntensity * Clamp01(speed / (rimRide ? 12 : 6));
        if (smoke > 0.05f) amount = std::max(amount, smoke), inContact = true;
    }
    dustIntensity = inContact ? std::max(amount, dustIntensity - kFade) : 0;
    if (inContact) SprayInBends();
    EmitDust();
}

Wheel::RaisedDust Wheel::FindRaisedDust() const {
    if (!onGroundDown) return {0, false};
    const bool loose = HitLayerContains(kLooseGround);
    float amount = 0;
    if (GroundIsHard()) {
        const auto [slide, spin] = Skidmarks::FxSlipAmounts(wheelRoadVeloLat, slipAmount);
        amount = std::max(slide, spin) * std::max(slide, spin);
        if (amount <= 0.01f && !loose) return {amount, false};
    } else {
        if (!loose) return {0, false};
        amount = ChurnedDust();
    }
    if (carController->isCyclone || carController->isLastResort) amount = 1;
    return {amount * Clamp01(normalForce / std::max(RestingCornerMass() * 4.9f, 1.f)), true};
}

// On loose ground only a driven wheel digs, and most of all while it slides aside.
float Wheel::ChurnedDust() const {
    const TruckRoot& truck = *carController;
    const bool driven = truck.throttle > 0.05f || truck.throttleSign < 0 || truck.handbrake > 0.05f;
    if (!driven || slipAmount <= 7) return 0;
    const float aside = (std::abs(wheelRoadVeloLat) - 3) / 5;
    return Clamp01((slipAmount - 7) * 0.5f) * (0.25f + 0.75f * Clamp01(aside));
}

void Wheel::EmitDust() {
    if (dust) {
        ParticleSettings& s = dust->Settings();
        s.emits = false;
        s.orbit = 0;
        s.maxSpeed = 2.5f;
    }
    if (dustIntensity < kLeastDust) return;
    RefreshGroundColor();
    const bool smokes = damageDustIntensity > 0 && !rimRide;
    const Colour colour = smokes ? kDamageSmoke.WithAlpha(groundColor_.a) : DustColor();
    if (VolumetricWheelDust::Active()) EmitVolumetricDust(dustIntensity, Standing(wheelRoadVelo), colour);
    else if (dust && (smokes || !GroundIsMuddy())) EmitParticleDust(Standing(wheelRoadVelo), colour);
}

void Wheel::EmitParticleDust(float standing, Colour colour) {
    ParticleSettings& s = dust->Settings();
    const float turning = wheelTireVelo / std::max(radius, 0.01f);
    s.emits = true;
    s.colour = colour;
    s.rate = dustIntensity * 6 * dustBaseRate_;
    s.ratePerMetre = dustIntensity * 6;
    s.size = (1 + 1.2f * dustIntensity) * dustBaseSize_;
    s.startSpeed = 0.3f * dustBaseSpeed_;
    s.life = (1 + 1.2f * dustIntensity * standing) * dustBaseLifetime_;
    s.gravity = 0.12f - 0.13f * standing;
    s.from.roundsASecond = std::clamp(turning / kTurn, -6.f, 6.f);

    // A wheel that spins on the spot takes its dust round with it.
    const float held = 1 - std::min(std::abs(wheelRoadVelo) / 5, 1.f);
    const float whirl = held > 0.01f ? held * dustIntensity * std::clamp(turning, -35.f, 35.f) * 0.1f : 0;
    if (std::abs(whirl) <= 0.05f) return;
    s.orbit = whirl / kTurn;
    s.maxSpeed = 4;
}

// Wheels that turn at speed shovel dirt aside.
void Wheel::SprayInBends() {
    const float steered = std::abs(carController->steering), speed = Length(body->Velocity());
    if (steered <= 0.2f || speed <= 2) return;
    const bool slides = std::abs(wheelRoadVeloLat) > 0.5f;
    const float way = slides ? std::copysign(1.f, wheelRoadVeloLat) : carController->steering >= 0 ? -1.f : 1.f;
    EmitDirtSpray(Normalise(rightNormal_) * way, steered * Clamp01(speed / 10));
}

void Wheel::EmitDirtSpray(Vec3 side, float power) {
    if (GroundIsHard() || groundData_->particleType == SurfaceParticle::None || GroundIsMuddy()) return;
    sprayAccum_ += (7 * power + 4) * 0.1f;
    const int count = int(sprayAccum_);
    sprayAccum_ -= float(count);
    if (count == 0) return;

    RefreshGroundColor();
    Random& dice = Random::Shared();
    const Vec3 ahead = Flat(body->Velocity()), up = Vec3::Up();
    const bool pooled = VolumetricWheelDust::Active(), grass = groundData_->particleType == SurfaceParticle::Grass;
    for (int i = 0; i < count; i++) {
        const float high = float(dice.Share()), throws = 1.6f * power + 1.2f;
        const Vec3 out = Quat::AngleAxis(dice.Range(-16.f, 16.f), up) * side;
        const Vec3 place = GetTransform().Position() + side * (0.5f * radius) - up * (0.55f * radius) +
                           out * (radius * dice.Range(0.f, 0.35f)) + up * (high * radius * 0.3f);
        const Vec3 velocity = out * (throws * (1.05f - 0.35f * high) * dice.Range(0.9f, 1.1f)) -
                              ahead * (0.4f * dice.Range(0.85f, 1.15f)) +
                              up * (throws * (0.8f * high + 0.45f) * dice.Range(0.9f, 1.1f));
        const float size = (power + 0.75f) * radius, life = 1.2f * power + 1, alpha = 0.1f * power + 0.12f;
        if (pooled && grass) VolumetricWheelDust::EmitGrass({place, velocity, 0.35f * radius, 0, life, 1, ParticleColor()});
        else if (pooled) VolumetricWheelDust::EmitChunk({place, velocity, size, 0.3f, life, alpha, ParticleColor()});
        else if (dust)
            dust->Emit({place, velocity, ParticleColor().WithAlpha(alpha * VolumetricWheelDust::ALPHA_BOOST), size, life});
    }
}

// ---- Bursts

// By the last ground it met, since no ray meets any when it leaves a ramp.
bool Wheel::CanBurst() const { return dust && dustBaseLifetime_ > 0 && hitDownLayer == kLooseGround; }

void Wheel::EmitLandingDust(float impact) {
    RefreshGroundColor();
    Random& dice = Random::Shared();
    const Vec3 centre = GetTransform().Position() - Vec3::Up() * (0.7f * radius);
    const Colour colour = LitGroundColor().WithAlpha((0.5f * impact + 0.4f) * groundColor_.a);
    for (int i = 0; i < int(4 * impact + 2); i++) {
        const float way = dice.Range(0.f, kTurn), speed = 3.5f * impact * float(dice.Share()) + 1.5f;
        if (VolumetricWheelDust::Active()) {
            const Vec3 out = Vec3{std::cos(way), 0.1f, std::sin(way)} * (2 * impact + 1.2f);
            VolumetricWheelDust::Emit(
                {centre, out, (0.2f * impact + 0.18f) * radius, 2, 1, 0.35f * impact + 0.25f, ParticleColor()});
            continue;
        }
        dust->Emit({.place = centre,
                    .velocity = Vec3{std::cos(way), 0.12f, std::sin(way)} * speed,
                    .colour = colour,
                    .size = (0.2f * impact + 0.25f) * dustBaseSize_,
                    .life = 0.8f * dustBaseLifetime_});
    }
}

void Wheel::EmitRampOffDust(float strength) {
    RefreshGroundColor();
    Random& dice = Random::Shared();
    const Vec3 centre = GetTransform().Position() - Vec3::Up() * (0.6f * radius), back = -Normalise(Flat(body->Velocity()));
    const Vec3 velocity = back * (4 * strength + 2) + Vec3::Up() * (2.5f * strength + 2);
    if (VolumetricWheelDust::Active()) {
        for (int i = 0; i < int(4 * strength) + 2; i++)
            VolumetricWheelDust::Emit(
                {.position = centre + Vec3{dice.Range(-0.3f, 0.3f), dice.Range(0.f, 0.3f), dice.Range(-0.3f, 0.3f)},
                 .velocity = velocity + dice.InSphere() * 1.2f,
                 .size = (0.7f * strength + 0.7f) * radius,
                 .growth = 3,
                 .life = strength + 1.2f,
                 .color = ParticleColor()});
        return;
    }
    for (int i = 0; i < int(20 * strength) + 8; i++)
        dust->Emit({.place = centre,
                    .velocity = velocity + dice.InSphere() * 1.5f,
                    .colour = ParticleColor().WithAlpha(0.3f * strength + 0.6f),
                    .size = (0.8f * strength + 1.1f) * dustBaseSize_,
                    .life = dustBaseLifetime_});
}

// ---- Soil on the tread

void Wheel::AdvanceSurfacePickup(float seconds) {
    RefreshGroundColor();
    const float revolutions = std::abs(angularVelocity) * seconds / kTurn;
    if (GroundIsHard()) {
        carriedLoad = std::max(carriedLoad - revolutions / ScrubRevolutions, 0.f);
        return;
    }
    const float taken = revolutions / PickupRevolutions;
    carriedSurface_ = carriedLoad > 0.001f ? Lerp(carriedSurface_, LitGroundColor(), taken) : LitGroundColor();
    carriedLoad = std::min(carriedLoad + taken, 1.f);
}

float Wheel::CarriedLift() const {
    return std::clamp(carriedLoad * (Mean(carriedSurface_) - Mean(LitGroundColor())), -1.f, 1.f);
}

Colour Wheel::GroundMarkTint() const { return Lerp(LitGroundColor(), carriedSurface_, carriedLoad); }

}  // namespace game
