#include "game/driving/failures/wheels/shedding_tyre.h"

#include <algorithm>

#include "engine/core/random.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/failures/wheel_scrape_sparks.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/wheels/wheel.h"
#include "game/shell/generator.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr int kRimLayer = 20, kLooseRimLayer = 11;

SheddingTyre::SheddingTyre(Wheel& owner, int corner) : wheel(&owner), corner(corner) {
    if (const auto model = TyreModel::Of(owner)) dress.emplace(*model);
    ResolveRimDimensions();
}

TyreModel SheddingTyre::Model() const { return TyreModel::Of(*wheel).value(); }

void SheddingTyre::Bulge() {
    if (!dress) return;
    dress->OpenTread();
    Transform& shown = Model().renderer.GetTransform();
    const Vec3 scale = shown.LocalScale();
    shown.SetLocalScale(scale * (Vec3::One() * 1.12f - SmallestSpreadAxis(Model().mesh) * 0.06f));
    bulged = Undo([held = Ref(&shown), scale] {
        if (held) held->SetLocalScale(scale);
    });
}

void SheddingTyre::Peel() {
    HideTireSlot();
    if (wheel->body && BuildFlap())
        BreakawayPart::Dangle(flap->GetTransform(), *wheel->body,
                              {.hingeAxis = flap->GetTransform().DirectionToLocal(wheel->GetTransform().Right()),
                               .mass = 2,
                               .despawnAfter = 0,
                               .breakForce = 2500,
                               .breakTorque = 1200,
                               .initialWhip = std::abs(wheel->angularVelocity) * 0.25f});
    RideOnRim();
}

void SheddingTyre::Burst() {
    HideTireSlot();
    if (dress && tornPieces.empty()) {
        tornPieces = TornTire::Spawn(*wheel, Model(), dress->Rubber());
        if (tornPieces.empty()) {
            EnsureFlap();
        } else {
            PlayPeelFx();
            ScrapeFX::Blowout(wheel->GetTransform().Position(), wheel->radius);
            flap = {};
        }
    }
    RideOnRim();
}

void SheddingTyre::HideTireSlot() {
    if (!dress || std::exchange(hidden, true)) return;
    bulged = {};
    dress->HideTread();
}

// The whole tyre without its rim, where it is now.
bool SheddingTyre::BuildFlap() {
    if (!dress || flap) return false;
    const Transform& shown = Model().renderer.GetTransform();
    flapMesh = Mesh::Create("TireFlap", Model().Tread());
    flap = SceneObject::Create("TireFlap" + std::to_string(corner));
    flap->GetTransform().SetPose(shown.Position(), shown.Rotation());
    flap->GetTransform().SetLocalScale(shown.WorldScale());
    flap->Add<MeshFilter>().SetSharedMesh(flapMesh.Get());
    flap->Add<MeshRenderer>().SetSharedMaterial(dress->Rubber());
    PlayPeelFx();
    return true;
}

void SheddingTyre::EnsureFlap() {
    if (!BuildFlap()) return;
    Body& body = BreakawayPart::FallOff(flap->GetTransform(), {}, 8, 0);
    const Vec3 spin = wheel->GetTransform().Right() * wheel->angularVelocity;
    body.SetVelocity((wheel->body ? wheel->body->Velocity() : Vec3()) +
                     Cross(spin, body.WorldCentreOfMass() - wheel->GetTransform().Position()));
    body.SetSpin(spin);
}

void SheddingTyre::PlayPeelFx() const {
    const Transform& hub = wheel->GetTransform();
    const Vec3 patch = hub.Position() - hub.Up() * (0.7f * wheel->radius);
    for (int puff = 0; puff < 2; puff++)
        ScrapeFX::LocalPuff(patch + Random::Shared().InSphere() * 0.035f, hub.Forward(), 5, {0.09f, 0.075f, 0.06f, 0.75f},
                            0.65f);
    SoundManager::PlayRandomRubberHit(patch);
    BreakawayPart::PlayBreakFx(patch);
}

// ---- The bare rim

void SheddingTyre::ResolveRimDimensions() {
    const auto fitted = [&](float radius) { return std::max(std::min(radius, 0.9f * wheel->radius), 0.1f); };
    rimRadius = fitted(std::max(wheel->rimRadius, 0.43f * wheel->radius));
    rimWidth = wheel->width;
    const auto model = TyreModel::Of(*wheel);
    if (!model || !model->rimSlot) return;

    const Vec3 axle = SmallestSpreadAxis(model->mesh), scale = model->renderer.GetTransform().WorldScale();
    float radius = 0, low = kInfinity, high = -kInfinity;
    for (const uint32_t index : TruckFailureUtility::IndicesOf(model->mesh, *model->rimSlot)) {
        const Vec3 point = model->mesh.points[index] * scale;
        radius = std::max(radius, Length(FromAxle(point, axle)));
        low = std::min(low, Dot(point, axle)), high = std::max(high, Dot(point, axle));
    }
    if (radius > 0.05f) rimRadius = fitted(radius);
    if (low < high) rimWidth = high - low;
}

// The wheel no longer feels for the ground: a slippery capsule carries its corner.
void SheddingTyre::RideOnRim() {
    if (rimCollider) return;
    wheel->rimRide = true;
    rimMode = Undo([held = wheel] {
        if (!held) return;
        held->rimRide = false;
        held->damageDustIntensity = 0;
    });
    Transform& hub = wheel->GetTransform();
    rimCollider = SceneObject::Create("RimCollider", &hub);
    rimCollider->SetLayer(kRimLayer);
    auto& capsule = rimCollider->Add<CapsuleCollider>();
    const float scale = hub.WorldScale().y;
    capsule.SetDirection(0);
    capsule.SetRadius(1.25f * rimRadius / scale);
    capsule.SetHeight(std::max(rimWidth, 2.5f * rimRadius) / scale);
    capsule.SetMaterial(&Generator::Trucks::RimGrind());
    sparks = WheelScrapeSparks::Create("RimScrape", hub,
                                       {.radius = rimRadius,
                                        .gate = wheel,
                                        .smokeOnSpin = true,
                                        .sparkSizeScale = 0.3f,
                                        .localDustPuffs = true,
                                        .puffSizeScale = 0.55f});
}

void SheddingTyre::PrepareDetachedRim() {
    if (!rimCollider) return;
    rimMode = {};
    sparks = {};
    rimCollider->SetLayer(kLooseRimLayer);
    for (Collider* other : wheel->GetAll<Collider>(Where::Below))
        if (&other->GetObject() != rimCollider.Get()) other->SetEnabled(false);
}

}  // namespace game
