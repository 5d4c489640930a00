#include "game/driving/failures/wheel_scrape_sparks.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/render/graphics.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/failures/runs_out.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/ground_rays.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/scene/layers.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr Vec3 kDown{0, -1, 0};
static constexpr Colour kNoTint{0, 0, 0, 0}, kGrime{0.15f, 0.12f, 0.09f, 0.55f};

SceneObject& WheelScrapeSparks::Create(std::string name, Transform& follow, const Settings& settings) {
    SceneObject& object = SceneObject::Create(std::move(name), &follow);
    object.Add<WheelScrapeSparks>().Init(follow, settings);
    return object;
}

void WheelScrapeSparks::Init(Transform& follow, const Settings& settings) {
    follow_ = &follow;
    settings_ = settings;
    settings_.radius = std::max(settings.radius, 0.1f);
    settings_.dustScale = std::max(settings.dustScale, 1.f);
    settings_.sparkSizeScale = std::max(settings.sparkSizeScale, 0.1f);
    settings_.puffSizeScale = std::clamp(settings.puffSizeScale, 0.1f, 2.f);
    sparkCd_ = settings.localDustPuffs ? Random::Shared().Range(0.35f, 0.65f) : 0;
    const TruckRoot* truck = settings.gate ? settings.gate->carController.Get() : follow.Get<TruckRoot>(Where::Above);
    if (truck) drive_ = truck->drivetrain;
    lastPos_ = ContactPoint(ProbeGround());
}

void WheelScrapeSparks::OnLateUpdate() {
    const bool isDrawn = !Graphics::Facts().name.empty();
    if (!follow_ || !isDrawn) return;
    const auto probe = ProbeGround();
    const Vec3 point = ContactPoint(probe), moved = point - std::exchange(lastPos_, point);
    if (Time::Delta() <= 0 || !Grounded(probe)) return;

    const Wheel* gate = settings_.gate.Get();
    Vec3 way{moved.x, 0, moved.z};
    float speed = Length(way) / Time::Delta();
    if (settings_.smokeOnSpin && gate) speed = std::max(speed, std::abs(gate->angularVelocity) * settings_.radius);
    if (speed < 1.5f / settings_.dustScale) return;
    if (Dot(way, way) <= 1e-6f) way = gate ? gate->GetTransform().Forward() * Vec3{1, 0, 1} : Vec3::Forward();
    Scrape(point, Normalise(way), speed, OnHardSurface(probe));
}

void WheelScrapeSparks::Scrape(Vec3 point, Vec3 direction, float speed, bool hard) {
    const bool puffs = settings_.localDustPuffs;
    if (puffs && RunsOut(dustCd_, 0.18f, 0.32f))
        ScrapeFX::LocalPuff(point, direction, speed, hard ? kGrime : kNoTint, settings_.puffSizeScale);

    const float effort = DriveEffort();
    if (hard && settings_.sparkAmount > 0 && effort > 0.05f &&
        RunsOut(sparkCd_, puffs ? 0.28f : 0.06f, puffs ? 0.6f : 0.14f)) {
        const float intensity = Clamp01((effort - 0.05f) / 0.95f) * Clamp01(speed / 8) * settings_.sparkAmount;
        ScrapeFX::Sparks(point, direction, intensity, settings_.sparkSizeScale);
    }
    if (!hard && !puffs && RunsOut(burstCd_, 0.05f, 0.05f))
        ScrapeFX::Emit(point, direction, speed, kNoTint, true, settings_.dustScale);
    if (RunsOut(soundCd_, 0.18f, 0.35f)) SoundManager::PlayRandomMetalHitSmall(point);
}

std::optional<Hit> WheelScrapeSparks::ProbeGround() const {
    if (!settings_.gate || !settings_.gate->rimRide) return {};
    const Layers& layers = Layers::Instance();
    return Physics::Raycast({follow_->Position() + Vec3{0, 0.1f, 0}, kDown}, 1.8f * settings_.radius,
                            {.layers = layers.ground | layers.metal | layers.wall, .except = &follow_->Root().GetObject()});
}

Vec3 WheelScrapeSparks::ContactPoint(const std::optional<Hit>& probe) const {
    return probe ? probe->point + probe->normal * 0.015f : follow_->Position() + kDown * settings_.radius;
}

bool WheelScrapeSparks::Grounded(const std::optional<Hit>& probe) const {
    if (const Wheel* gate = settings_.gate.Get())
        return !gate->broken && (gate->rimRide ? bool(probe) : gate->contact.onGroundDown);
    return bool(
        Physics::Raycast({follow_->Position(), kDown}, 1.4f * settings_.radius, {.layers = Layers::Instance().ground}));
}

bool WheelScrapeSparks::OnHardSurface(const std::optional<Hit>& probe) const {
    if (!probe) return settings_.gate && settings_.gate->ground->Data().IsHard();
    const int part = SurfaceTypes::SubMeshAt(probe->collider, probe->triangle);
    return SurfaceLibrary::Get(SurfaceTypes::Classify(probe->collider, part)).IsHard();
}

float WheelScrapeSparks::DriveEffort() const {
    if (settings_.gate) return Clamp01(std::abs(settings_.gate->driveTorque) / 3000);
    return drive_ ? Clamp01(std::abs(drive_->throttle)) : 0;
}

void WheelScrapeSparks::Describe(Type<WheelScrapeSparks>& t) { t.Name("WheelScrapeSparks").Base<Behaviour>(); }

}  // namespace game
