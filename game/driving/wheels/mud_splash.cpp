#include "game/driving/wheels/mud_splash.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/render/particles.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/effects/volumetric_dust.h"
#include "game/driving/wheels/ground_rays.h"
#include "game/driving/wheels/tyre_shape.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheel_clouds.h"

using namespace engine;

namespace game {

static float Between(float low, float high) { return Random::Shared().Range(low, high); }

void MudSplash::Load() {
    if (std::exchange(loaded_, true)) return;
    const auto* const original = Assets::Load<SceneObject>("Effects/MudSplash/MudSplash");
    if (!original) return;
    SceneObject& splash = Instantiate(*original, &wheel_.GetTransform());
    splash.SetName("MudSplash " + std::string(NameOf(wheel_.wheelPos)));
    root_ = &splash.GetTransform();
    for (ParticleSystem* part : splash.GetAll<ParticleSystem>(Where::Below, Inactive::Include)) {
        if (&part->GetObject() != &splash) part->GetTransform().SetLocalPosition({});
        ParticleSettings& s = part->Settings();
        s.emits = false;
        s.from.radius = std::max(0.45f * wheel_.shape->TyreWidth(), 0.05f);
        s.from.place = {};
        part->Play();
        parts_.push_back(
            {part, {s.startSpeed.low, s.startSpeed.high}, {s.size.low, s.size.high}, {s.life.low, s.life.high}});
    }
}

void MudSplash::Update() {
    const float fastest = std::max(std::abs(wheel_.contact.wheelTireVelo), std::abs(wheel_.contact.wheelRoadVeloLat));
    if (!wheel_.contact.onGroundDown || !wheel_.ground->IsMuddy() || fastest < 2) return;
    Load();
    if (!root_ || !Time::Reached(lastSplash_ + 0.12 - 0.08 * std::min(fastest / 18, 1.f))) return;
    lastSplash_ = Time::Now();

    constexpr Vec3 up = Vec3::Up();
    // A place on the tread, by its angle from the top backwards, and the way that the tread moves there.
    const Vec3 ahead = Along(wheel_.contact.flatForward, wheel_.angularVelocity), hub = wheel_.GetTransform().Position();
    const Vec3 aside = Along(wheel_.contact.rightNormal, wheel_.contact.wheelRoadVeloLat) *
                       -std::min(std::abs(wheel_.contact.wheelRoadVeloLat) / 3, 1.f);
    const auto tread = [&](float angle) { return (up * std::cos(angle) - ahead * std::sin(angle)) * wheel_.radius; };
    const auto flung = [&](float angle) { return ahead * std::cos(angle) + up * std::sin(angle); };

    const float angle = Between(120, 155) * kRadians;
    Vec3 from = hub + tread(angle);
    from.y = std::max(from.y, wheel_.contact.hitDownPoint.y + 0.45f * wheel_.shape->TyreWidth());
    const Vec3 flatter = Slerp(Quat(), Quat::FromTo(flung(angle), -ahead), 0.45f) * flung(angle);
    const Vec3 way = aside * 1.1f + flatter * (1.1f + 1.6f * std::min(std::abs(wheel_.contact.wheelTireVelo) * 0.125f, 1.f));
    root_->SetPose(from, Dot(way, way) > 0.01f ? Quat::FromTo(up, way) : Quat());

    const float force = std::pow(std::min(fastest / 20, 1.f), 2.f), wet = Clamp01(wheel_.ground->Wetness());
    const auto times = [](Vec2 base, float by) { return Amount(base.x * by, base.y * by); };
    for (const Part& part : parts_) {
        if (!part.system) continue;
        ParticleSettings& s = part.system->Settings();
        s.startSpeed =
            times(part.speed,
                  std::clamp((std::abs(wheel_.contact.wheelTireVelo) + 1.5f * wheel_.contact.slipAmount) / 10, 0.3f, 2.f));
        s.size = times(part.size, (0.6f * wet + 0.35f) * (0.7f + 0.3f * force));
        s.life = times(part.life, 0.7f * wet + 0.6f);
        part.system->Emit(int(7 * force * (0.6f + 0.4f * wet)) + 1);
    }
    for (int i = 0; VolumetricWheelDust::Active() && i < int(5 * force) + 1; i++) {
        const float at = Between(0, 360) * kRadians;
        VolumetricWheelDust::EmitGob(
            {.position = hub + tread(at) * Between(0.92f, 1.05f),
             .velocity = aside * 1.5f +
                         flung(at) * (std::abs(wheel_.angularVelocity) * wheel_.radius * Between(0.18f, 0.4f)) +
                         Random::Shared().InSphere() * 0.6f,
             .size = wheel_.radius * Between(0.03f, 0.075f),
             .life = Between(0.35f, 0.7f),
             .color = wheel_.ground->Data().clodColor});
    }
}

}  // namespace game
