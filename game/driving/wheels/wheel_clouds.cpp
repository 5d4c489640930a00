// What a wheel throws into the pool of clouds, at high detail, and the mud that it splashes at any.
#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/render/particles.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "game/driving/effects/volumetric_dust.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {
namespace {

using Pool = VolumetricWheelDust;

constexpr Colour SmokeSoot{0.17f, 0.18f, 0.21f}, SmokeBlue{0.56f, 0.63f, 0.79f}, SmokePale{0.93f, 0.95f, 1};
constexpr Vec3 kUp = Vec3::Up();

float Between(float low, float high) { return Random::Shared().Range(low, high); }
float Chance() { return float(Random::Shared().Share()); }

// One wheel in one tick, and a way for each kind of ground to answer it.
struct Churn {
    float intensity, standing;  // both 0 to 1
    Colour colour;
    Vec3 centre, velocity, ahead;  // ahead: the way that its top turns
    float radius, tyreWidth, treadSpeed;
    const SurfaceData& ground;

    Vec3 Jitter(float high) const { return {Between(-0.55f, 0.55f), Between(0, high), Between(-0.55f, 0.55f)}; }

    Pool::Birth Cloud() const {
        return {
            .position = centre + Jitter(0.3f),
            .velocity = velocity * 0.8f - ahead * (0.6f * intensity + 0.4f) + kUp * (0.7f * intensity * standing + 0.25f),
            .size = (1.5f * intensity + 1.1f) * radius,
            .growth = 3.4f,
            .life = (2 * intensity + 1.4f) * (0.45f * standing + 0.55f),
            .alpha = colour.a,
            .color = colour};
    }

    void Grass() const {
        const Pool::Birth cloud = Cloud();
        if (Chance() < 0.35f)
            Pool::Emit({cloud.position, cloud.velocity, cloud.size / 2, cloud.growth, 0.7f * cloud.life, 0.4f * cloud.alpha,
                        ground.subSoilColor});
        Pool::EmitGrass({cloud.position, cloud.velocity + kUp * (2 * intensity + 1.5f), 0.28f * radius, 0,
                         0.7f * intensity + 1.1f, 1, colour});
    }

    void Smoke() const {
        const float draw = Chance();
        const bool soot = draw < 0.2f * intensity + 0.1f;
        Pool::EmitSmoke({.position = centre + ahead * (0.7f * radius) - kUp * (0.35f * radius) + Jitter(0.1f),
                         .velocity = velocity * 0.35f - ahead * (5 * intensity + 2.5f) + kUp * (1.2f * intensity + 0.6f),
                         .size = std::max(0.6f * tyreWidth, (soot ? 0.32f : 0.44f) * (1.5f * intensity + 1.1f) * radius),
                         .growth = 3.6f,
                         .life = (soot ? 0.6f : 1) * (0.9f * intensity + 0.8f),
                         .alpha = (soot ? 1.5f : 1) * (0.18f * intensity + 0.07f) * colour.a,
                         .color = soot          ? SmokeSoot
                                  : draw < 0.5f ? SmokeBlue
                                                : SmokePale});
    }

    void Clods() const {
        const Vec3 from = centre + Jitter(0.3f) / 2;
        for (int i = 0; i < int(5 * intensity) + 3; i++) {
            const Vec3 way = Normalise(Random::Shared().InSphere() * 0.45f + kUp * (0.9f * Chance() + 0.8f) - ahead * 1.2f);
            Pool::EmitGob({.position = from,
                           .velocity = velocity * 0.55f + way * (std::min(treadSpeed * 0.45f, 12.f) * Between(0.5f, 1.15f)),
                           .size = radius * Between(0.05f, 0.22f),
                           .life = 0.5f * intensity + 0.5f,
                           .color = (ground.clodColor * Between(0.75f, 1.5f)).WithAlpha(1)});
        }
    }
};

Vec3 Signed(Vec3 way, float by) { return Dot(way, way) > 0.01f ? Normalise(way) * (by < 0 ? -1.f : 1.f) : Vec3(); }

}  // namespace

// ---- Clouds

void Wheel::EmitVolumetricDust(float intensity, float standing, Colour colour) {
    if (groundData_->particleType == SurfaceParticle::None || groundData_->particleAmount <= 0.001f) return;
    const auto seconds = float(std::clamp(Time::Now() - std::exchange(lastEmitTime_, Time::Now()), 0., 0.25));
    volumetricAccum_ += (GroundIsHard() ? 28 : 1) * groundData_->particleAmount * (5.5f * intensity + 1.2f) * seconds;

    const Churn churn{intensity,
                      standing,
                      colour,
                      GetTransform().Position() - kUp * (0.6f * radius),
                      body ? body->Velocity() : Vec3(),
                      Signed(flatForward_, wheelTireVelo),
                      radius,
                      TyreWidth(),
                      std::abs(wheelTireVelo),
                      *groundData_};
    for (; volumetricAccum_ >= 1; volumetricAccum_--) {
        if (groundData_->particleType == SurfaceParticle::Grass) churn.Grass();
        else if (GroundIsHard()) churn.Smoke();
        else if (GroundIsMuddy()) churn.Clods();
        else Pool::Emit(churn.Cloud());
    }
}

void Wheel::ReplayDust(float intensity, float roadSpeed) {
    dustIntensity = intensity;
    if (intensity < kLeastDust || broken || !carController || !Pool::Active()) return;
    const auto hit = Physics::Raycast({GetTransform().Position() + kUp * radius, -kUp}, 2 * radius,
                                      {.layers = layerMask, .except = &carController->GetObject()});
    if (!hit) return;
    hitDownCollider = hit->collider;
    hitDownPoint = hit->point;
    SampleGroundSurface();
    RefreshGroundColor();
    const Vec3 forward = GetTransform().Forward();
    flatForward_ = {forward.x, 0, forward.z};
    wheelTireVelo = roadSpeed;
    EmitVolumetricDust(intensity, Standing(roadSpeed), DustColor());
}

// ---- Mud

void Wheel::EnsureMudSplash() {
    if (std::exchange(splashLoaded_, true)) return;
    const auto* const original = Assets::Load<SceneObject>("Effects/MudSplash/MudSplash");
    if (!original) return;
    SceneObject& splash = Instantiate(*original, &GetTransform());
    splash.SetName("MudSplash " + std::string(NameOf(wheelPos)));
    splashRoot_ = &splash.GetTransform();
    for (ParticleSystem* part : splash.GetAll<ParticleSystem>(Where::Below, Inactive::Include)) {
        if (&part->GetObject() != &splash) part->GetTransform().SetLocalPosition({});
        ParticleSettings& s = part->Settings();
        s.emits = false;
        s.from.radius = std::max(0.45f * TyreWidth(), 0.05f);
        s.from.place = {};
        part->Play();
        splashParts_.push_back(
            {part, {s.startSpeed.low, s.startSpeed.high}, {s.size.low, s.size.high}, {s.life.low, s.life.high}});
    }
}

void Wheel::UpdateMudSplash() {
    const float fastest = std::max(std::abs(wheelTireVelo), std::abs(wheelRoadVeloLat));
    if (!onGroundDown || !GroundIsMuddy() || fastest < 2) return;
    EnsureMudSplash();
    if (!splashRoot_ || !Time::Reached(lastSplashTime_ + 0.12 - 0.08 * std::min(fastest / 18, 1.f))) return;
    lastSplashTime_ = Time::Now();

    // A place on the tread, by its angle from the top backwards, and the way that the tread moves there.
    const Vec3 ahead = Signed(flatForward_, angularVelocity), hub = GetTransform().Position();
    const Vec3 aside = Signed(rightNormal_, wheelRoadVeloLat) * -std::min(std::abs(wheelRoadVeloLat) / 3, 1.f);
    const auto tread = [&](float angle) { return (kUp * std::cos(angle) - ahead * std::sin(angle)) * radius; };
    const auto flung = [&](float angle) { return ahead * std::cos(angle) + kUp * std::sin(angle); };

    const float angle = Between(120, 155) * kRadians;
    Vec3 from = hub + tread(angle);
    from.y = std::max(from.y, hitDownPoint.y + 0.45f * TyreWidth());
    const Vec3 flatter = Slerp(Quat(), Quat::FromTo(flung(angle), -ahead), 0.45f) * flung(angle);
    const Vec3 way = aside * 1.1f + flatter * (1.1f + 1.6f * std::min(std::abs(wheelTireVelo) * 0.125f, 1.f));
    splashRoot_->SetPose(from, Dot(way, way) > 0.01f ? Quat::FromTo(kUp, way) : Quat());

    const float force = std::pow(std::min(fastest / 20, 1.f), 2.f), wet = Clamp01(groundWetness_);
    const auto times = [](Vec2 base, float by) { return Amount(base.x * by, base.y * by); };
    for (const SplashPart& part : splashParts_) {
        if (!part.system) continue;
        ParticleSettings& s = part.system->Settings();
        s.startSpeed = times(part.speed, std::clamp((std::abs(wheelTireVelo) + 1.5f * slipAmount) / 10, 0.3f, 2.f));
        s.size = times(part.size, (0.6f * wet + 0.35f) * (0.7f + 0.3f * force));
        s.life = times(part.life, 0.7f * wet + 0.6f);
        part.system->Emit(int(7 * force * (0.6f + 0.4f * wet)) + 1);
    }
    for (int i = 0; Pool::Active() && i < int(5 * force) + 1; i++) {
        const float at = Between(0, 360) * kRadians;
        Pool::EmitGob({.position = hub + tread(at) * Between(0.92f, 1.05f),
                       .velocity = aside * 1.5f + flung(at) * (std::abs(angularVelocity) * radius * Between(0.18f, 0.4f)) +
                                   Random::Shared().InSphere() * 0.6f,
                       .size = radius * Between(0.03f, 0.075f),
                       .life = Between(0.35f, 0.7f),
                       .color = groundData_->clodColor});
    }
}

}  // namespace game
