#include "game/driving/effects/wading.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/audio/source.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/render/particles.h"
#include "engine/render/renderer.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/layers.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/rendering/water/water.h"

using namespace engine;

namespace game {

static constexpr float kSprays = 2, kSplashes = 1.5f, kFast = 7;  // m/s

Wading::~Wading() {
    for (const Tyre& tyre : tyres_)
        if (tyre.trough) Destroy(tyre.trough.Get());
}

void Wading::Update() {
    for (int i = 0; i < 4; i++) {
        const Wheel* const wheel = truck_.allWheels[i].Get();
        const Transform* const model = wheel && wheel->Enabled() ? wheel->ModelTransform() : nullptr;
        Tyre& tyre = tyres_[std::size_t(i)];
        const Vec3 centre = model ? model->Position() : Vec3(), foot = centre - Vec3::Up() * (model ? wheel->radius : 0);
        Water* const water = model ? Water::At(foot) : nullptr;
        const Vec3 way = foot - std::exchange(tyre.before, foot);
        const Vec3 velocity = Time::Delta() > 0 ? way / Time::Delta() : Vec3();
        const bool wasWet = std::exchange(tyre.isWet, water != nullptr);
        if (tyre.trough) tyre.trough->SetActive(tyre.isWet);
        if (!water) continue;
        if (!wasWet) Enter(*water, foot, velocity);
        Push(*water, tyre, *model, wheel->radius);
        Spray(*water, i, foot, velocity);
    }
}

void Wading::Enter(Water& water, Vec3 at, Vec3 velocity) const {
    const float speed = std::min(Length(velocity), 25.f);  // a truck that was moved here seems infinitely fast
    const auto free = std::ranges::find_if(water.splashes, [](const auto& one) { return one && !one->Playing(); });
    if (speed < kSplashes || free == water.splashes.end()) return;
    SceneObject& splash = (*free)->GetObject();
    splash.GetTransform().SetPosition({at.x, water.GetTransform().Position().y, at.z});
    splash.GetTransform().SetLocalScale(Vec3::One() * std::clamp(speed / kFast, 0.5f, 1.5f));
    splash.SetActive(true);
    (*free)->Play();

    auto& sound = splash.GetOrAdd<AudioSource>();
    sound.spatialBlend = 1;
    sound.minDistance = 10;
    sound.PlayOnce(speed > kFast ? water.audioHighSpeed : water.audioLowSpeed, Clamp01(speed / kFast));
}

void Wading::Push(Water& water, Tyre& tyre, const Transform& wheel, float radius) const {
    if (!tyre.trough) {
        const auto* const shape = Assets::Load<SceneObject>("Water/Trough");
        if (!shape) return;
        tyre.trough = &Instantiate(*shape);
        tyre.trough->SetLayer(Layers::Index("Push"));
    }
    Transform& trough = tyre.trough->GetTransform();
    trough.SetPosition(wheel.Position());
    trough.SetRotation(Quat::Euler({0, truck_.GetTransform().EulerAngles().y, 0}));
    trough.SetLocalScale(Vec3{0.8f, 1.6f, 1.6f} * radius);
    water.Stir();
}

// Two trucks at a time have sprays of their own. If there are more, some share them.
void Wading::Spray(Water& water, int wheel, Vec3 at, Vec3 velocity) const {
    if (water.sprays.empty()) return;
    ParticleSystem* const spray = water.sprays[std::size_t(truck_.InstanceId() % 2 * 4 + wheel) % water.sprays.size()].Get();
    const float speed = std::hypot(velocity.x, velocity.z);
    if (!spray || speed < kSprays) return;
    spray->GetObject().SetActive(true);
    const float surface = water.GetTransform().Position().y, share = std::min(speed / 15, 1.f);
    for (int drop = 0; drop < 1 + int(share * 3); drop++) {
        const Vec3 aside = Random::Shared().InSphere() * (1 + 2 * share);
        spray->Emit(NewParticle{.place = Vec3{at.x, surface, at.z} + aside * 0.2f,
                                .velocity = velocity * 0.35f + aside + Vec3::Up() * (1 + 4 * share)});
    }
}

}  // namespace game
