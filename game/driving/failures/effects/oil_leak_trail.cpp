#include "game/driving/failures/effects/oil_leak_trail.h"

#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/failures/effects/oil_deposits.h"
#include "game/driving/failures/effects/smoke_fx.h"
#include "game/driving/failures/failure_module.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

static constexpr float PuddleBreakDistance = 0.45f, InitialPuddleDiameter = 0.38f, kStanding = 0.07f;  // metres
static constexpr float PuddleUvRadius = 0.84f;  // radius of the puddle within its picture
static constexpr float DripRippleDuration = 0.62f;
static constexpr Vec3 kDown{0, -1, 0};

// Seconds and metres. Pairs are the limits of random values.
struct OilLeakTrail::Flow {
    float dripInterval;
    Vec2 splatInterval, splatSize;
    float puddleDiameter, puddleGrowth;
    Vec2 rippleInterval;
    float rippleGrowth, rippleOpacity;
    float pulseHeight, pulseFrequency;  // how many drops a pulse lets fall onto a puddle, and how often pulses come
    float dropRate, dropsByLoad, sprayRate;
};

const OilLeakTrail::Flow& OilLeakTrail::Now() const {
    static constexpr Flow kSeep{0.13f, {0.24f, 0.48f}, {0.18f, 0.5f}, 2.4f, 0.02f, {0.55f, 0.95f}, 0.38f, 0.3f, 10, 8, 2, 5,
                                8};
    static constexpr Flow kHeavy{
        0.07f, {0.16f, 0.34f}, {0.22f, 0.75f}, 3.6f, 0.042f, {0.28f, 0.48f}, 0.6f, 0.42f, 18, 14, 4, 10, 18};
    return severity_ ? kHeavy : kSeep;
}

static float Between(Vec2 range) { return Random::Shared().Range(range.x, range.y); }

static Plume CreateFlow(const char* name, Transform& leak, Vec3 facing, Birthplace from, float gravity, Amount speed,
                        Amount size) {
    Plume flow(name, leak, 1);
    if (!flow.System()) return flow;
    flow.System()->GetTransform().SetRotation(Quat::FromTo(Vec3::Forward(), facing));
    ParticleSettings& settings = flow.System()->Settings();
    settings.colour = {{0.01f, 0.007f, 0.003f, 0.95f}, {0.11f, 0.065f, 0.018f, 0.8f}};
    settings.from = from;
    settings.gravity = gravity;
    // Drops, not clouds: they keep size and colour, and are on the ground soon.
    settings.sizeOverLife = Curve::Constant(1);
    settings.colourOverLife = {};
    settings.drag = settings.noise = 0;
    settings.life = 0.5f;
    flow.baseSize = size;
    flow.baseSpeed = speed;
    return flow;
}

void OilLeakTrail::Init(TruckRoot& truck, int severity) {
    truck_ = &truck;
    SetSeverity(severity);
    Birthplace ball, cone;
    ball.kind = Birthplace::Kind::Ball, ball.radius = 0.06f;
    cone.radius = 0.1f, cone.angle = 14;
    const Vec3 behind = Normalise(0.35f * kDown - truck.GetTransform().Forward());
    drops_ = CreateFlow("OilDrops", GetTransform(), kDown, ball, 2.2f, {0.25f, 0.8f}, {0.045f, 0.1f});
    spray_ = CreateFlow("OilSpray", GetTransform(), behind, cone, 0.8f, {1.5f, 4.5f}, {0.055f, 0.14f});
}

void OilLeakTrail::StopLeaking() {
    SetEnabled(false);
    puddle_ = {};
    drops_.Set(0);
    spray_.Set(0);
}

void OilLeakTrail::OnUpdate() {
    if (!truck_) return;
    UpdateFlowParticles();
    if (Time::Reached(nextDrop_)) Drip();
    if (puddle_.deposit) AnimatePuddle();
}

void OilLeakTrail::UpdateFlowParticles() {
    const Flow& flow = Now();
    if (puddle_.deposit) {
        const double pulse = std::pow(std::max(0.0, std::sin(flow.pulseFrequency * Time::Now())), 16);
        drops_.Set(flow.pulseHeight * float(pulse) + 0.35f);
        spray_.Set(0);
        return;
    }
    const Drivetrain* drive = truck_->drivetrain.Get();
    const float load = drive ? std::max(RevShare(*drive), Clamp01(std::abs(drive->throttle))) : 0;
    drops_.Set(flow.dropRate + load * flow.dropsByLoad);
    spray_.Set(Ramp(load, 0.2f, 1) * flow.sprayRate);
}

void OilLeakTrail::Drip() {
    nextDrop_ = Time::Now() + Now().dripInterval;
    const auto ground = Physics::Raycast({GetTransform().Position(), kDown}, 12, {.except = &truck_->GetObject()});
    const auto before = std::exchange(lastGroundPoint_, ground ? std::optional(ground->point) : std::nullopt);
    if (!ground) {
        puddle_ = {};
    } else if (before && Distance(*before, ground->point) > kStanding) {
        puddle_ = {};
        if (!Time::Reached(nextSplat_)) return;
        nextSplat_ = Time::Now() + Between(Now().splatInterval);
        OilDeposits::SpawnSplat(*ground, Between(Now().splatSize));
    } else if (!puddle_.deposit || Distance(puddle_.anchor, ground->point) > PuddleBreakDistance) {
        BeginPuddle(*ground);
    }
}

void OilLeakTrail::BeginPuddle(const Hit& ground) {
    SceneObject* const deposit = OilDeposits::SpawnPuddle(ground);
    if (!deposit) return;
    puddle_ = {.deposit = deposit,
               .ripple = OilDeposits::CreateDripRipple(deposit->GetTransform()),
               .anchor = ground.point,
               .aspect = {Between({0.9f, 1.2f}), 1, Between({0.82f, 1.12f})},
               .diameter = InitialPuddleDiameter};
}

void OilLeakTrail::AnimatePuddle() {
    const Flow& flow = Now();
    puddle_.diameter = MoveTowards(puddle_.diameter, flow.puddleDiameter, flow.puddleGrowth * Time::Delta());
    const float side = puddle_.diameter / PuddleUvRadius;
    puddle_.deposit->GetTransform().SetLocalScale(puddle_.aspect * Vec3{side, 1, side});

    if (Time::Reached(puddle_.nextRipple)) {
        puddle_.rippleStart = Time::Now();
        puddle_.nextRipple = Time::Now() + Between(flow.rippleInterval);
    }
    if (!puddle_.ripple) return;
    const float left = 1 - Clamp01(float(Time::Now() - puddle_.rippleStart) / DripRippleDuration);
    const float across = flow.rippleGrowth * (1 - left * left) + 0.12f;
    puddle_.ripple->Get<Renderer>()->SetEnabled(left > 0);
    puddle_.ripple->GetTransform().SetLocalScale({across, 1, across});
    OilDeposits::SetColour(*puddle_.ripple, {0.16f, 0.095f, 0.025f, flow.rippleOpacity * left});
}

void OilLeakTrail::Describe(Type<OilLeakTrail>& t) { t.Name("OilLeakTrail").Base<Behaviour>(); }

}  // namespace game
