#include "game/driving/wheels/wheel_clouds.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "game/driving/effects/volumetric_dust.h"
#include "game/driving/wheels/ground_rays.h"
#include "game/driving/wheels/tyre_shape.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

namespace {

using Pool = VolumetricWheelDust;

constexpr Colour SmokeSoot{0.17f, 0.18f, 0.21f}, SmokeBlue{0.56f, 0.63f, 0.79f}, SmokePale{0.93f, 0.95f, 1};
constexpr Vec3 kUp = Vec3::Up();

float Between(float low, float high) { return Random::Shared().Range(low, high); }
float Chance() { return float(Random::Shared().Share()); }

// What one wheel does in one tick, with a function for each kind of ground.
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

}  // namespace

void WheelClouds::Emit(float intensity, float standing, Colour colour) {
    if (wheel_.ground->Data().particleType == SurfaceParticle::None || wheel_.ground->Data().particleAmount <= 0.001f)
        return;
    const auto seconds = float(std::clamp(Time::Now() - std::exchange(lastEmitTime_, Time::Now()), 0., 0.25));
    volumetricAccum_ +=
        (wheel_.ground->IsHard() ? 28 : 1) * wheel_.ground->Data().particleAmount * (5.5f * intensity + 1.2f) * seconds;

    const Churn churn{intensity,
                      standing,
                      colour,
                      wheel_.GetTransform().Position() - kUp * (0.6f * wheel_.radius),
                      wheel_.body ? wheel_.body->Velocity() : Vec3(),
                      Along(wheel_.contact.flatForward, wheel_.contact.wheelTireVelo),
                      wheel_.radius,
                      wheel_.shape->TyreWidth(),
                      std::abs(wheel_.contact.wheelTireVelo),
                      wheel_.ground->Data()};
    for (; volumetricAccum_ >= 1; volumetricAccum_--) {
        if (wheel_.ground->Data().particleType == SurfaceParticle::Grass) churn.Grass();
        else if (wheel_.ground->IsHard()) churn.Smoke();
        else if (wheel_.ground->IsMuddy()) churn.Clods();
        else Pool::Emit(churn.Cloud());
    }
}

void WheelClouds::Roll(float roadSpeed, Colour colour) {
    constexpr float kSlowest = 3, kFull = 20, kTick = 0.1f;  // m/s; seconds between two calls
    const float share = Clamp01((std::abs(roadSpeed) - kSlowest) / (kFull - kSlowest));
    if (share == 0) return;
    const Vec3 back = -Along(wheel_.contact.flatForward, roadSpeed);
    const Vec3 foot = wheel_.GetTransform().Position() + (back - kUp) * (0.7f * wheel_.radius);
    const Vec3 way = back * (std::abs(roadSpeed) * kTick);
    for (rollAccum_ += 0.7f + 1.3f * share; rollAccum_ >= 1; rollAccum_--)
        Pool::Emit({.position = foot + way * Chance() + Vec3{Between(-0.4f, 0.4f), Between(0, 0.2f), Between(-0.4f, 0.4f)},
                    .velocity = way * (-0.25f / kTick) + kUp * Between(0.3f, 1.1f),
                    .size = (0.3f + 0.3f * share) * wheel_.radius,
                    .growth = 4.5f,
                    .life = 1 + 0.8f * share,
                    .alpha = 0.1f + 0.1f * share,
                    .color = colour});
}

void WheelClouds::Land(float fall, Colour colour) {
    constexpr float kHardest = 14;  // m/s: the speed of a fall from 10 m
    const float share = Clamp01(fall / kHardest);
    const int count = int(14 * share * share);
    const Vec3 foot = wheel_.GetTransform().Position() - kUp * (0.7f * wheel_.radius);
    const Vec3 along = wheel_.body ? wheel_.body->Velocity() * 0.4f : Vec3();
    const float first = Between(0, 360);
    for (int i = 0; i < count; i++) {
        const Vec3 out = Quat::Euler({0, first + 360 * float(i) / float(count), 0}) * Vec3::Forward();
        Pool::Emit({.position = foot + out * (0.5f * wheel_.radius),
                    .velocity = Vec3{along.x, 0, along.z} + out * (Between(3, 8) * share) + kUp * Between(0.4f, 2.2f),
                    .size = Between(1.1f, 1.9f) * wheel_.radius,
                    .growth = 2.4f,
                    .life = 1.4f + 2 * share,
                    .alpha = 0.17f + 0.2f * share,
                    .color = colour});
    }
}

}  // namespace game
