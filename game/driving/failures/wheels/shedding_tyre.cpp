#include "game/driving/failures/wheels/shedding_tyre.h"

#include <algorithm>

#include "engine/core/random.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/renderer.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/failures/long_ago.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/failures/wheel_scrape_sparks.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/wheels/wheel.h"
#include "game/shell/generator.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

SheddingTyre::SheddingTyre(Wheel& owner, int corner) : wheel_(&owner), corner_(corner) {
    if (const auto model = TyreModel::Of(owner)) dress_.emplace(*model);
    ResolveRimDimensions();
}

TyreModel SheddingTyre::Model() const { return TyreModel::Of(*wheel_).value(); }

void SheddingTyre::Bulge() {
    if (!dress_) return;
    dress_->OpenTread();
    Transform& shown = Model().renderer.GetTransform();
    const Vec3 scale = shown.LocalScale();
    shown.SetLocalScale(scale * (Vec3::One() * 1.12f - SmallestSpreadAxis(Model().mesh) * 0.06f));
    bulged_ = Undo([held = Ref(&shown), scale] {
        if (held) held->SetLocalScale(scale);
    });
}

void SheddingTyre::Peel() {
    HideTireSlot();
    if (!LongAgo::Is() && wheel_->body && BuildFlap())
        BreakawayPart::Dangle(flap_->GetTransform(), *wheel_->body,
                              {.hingeAxis = flap_->GetTransform().DirectionToLocal(wheel_->GetTransform().Right()),
                               .mass = 2,
                               .despawnAfter = 0,
                               .breakForce = 2500,
                               .breakTorque = 1200,
                               .goesForGood = true,
                               .initialWhip = std::abs(wheel_->angularVelocity) * 0.25f});
    RideOnRim();
}

void SheddingTyre::Burst() {
    HideTireSlot();
    if (LongAgo::Is()) {
        flap_ = {};
    } else if (dress_ && tornPieces_.empty()) {
        tornPieces_ = TornTire::Spawn(*wheel_, Model(), dress_->Rubber());
        if (tornPieces_.empty()) {
            EnsureFlap();
        } else {
            PlayPeelFx();
            ScrapeFX::Blowout(wheel_->GetTransform().Position(), wheel_->radius);
            flap_ = {};
        }
    }
    RideOnRim();
}

void SheddingTyre::HideTireSlot() {
    if (!dress_ || std::exchange(hidden_, true)) return;
    bulged_ = {};
    dress_->BareRim();
}

// Copies the whole tyre without its rim, in its present place.
bool SheddingTyre::BuildFlap() {
    if (!dress_ || flap_) return false;
    const Transform& shown = Model().renderer.GetTransform();
    flapMesh_ = Mesh::Create("TireFlap", Model().Tread());
    flap_ = SceneObject::Create("TireFlap" + std::to_string(corner_));
    flap_->GetTransform().SetPose(shown.Position(), shown.Rotation());
    flap_->GetTransform().SetLocalScale(shown.WorldScale());
    flap_->Add<MeshFilter>().SetSharedMesh(flapMesh_.Get());
    flap_->Add<MeshRenderer>().SetSharedMaterial(dress_->Rubber());
    PlayPeelFx();
    return true;
}

void SheddingTyre::EnsureFlap() {
    if (!BuildFlap()) return;
    Body& body = BreakawayPart::FallOff(flap_->GetTransform(), {}, 8, 0);
    const Vec3 spin = wheel_->GetTransform().Right() * wheel_->angularVelocity;
    body.SetVelocity((wheel_->body ? wheel_->body->Velocity() : Vec3()) +
                     Cross(spin, body.WorldCentreOfMass() - wheel_->GetTransform().Position()));
    body.SetSpin(spin);
}

void SheddingTyre::PlayPeelFx() const {
    const Transform& hub = wheel_->GetTransform();
    const Vec3 patch = hub.Position() - hub.Up() * (0.7f * wheel_->radius);
    for (int puff = 0; puff < 2; puff++)
        ScrapeFX::LocalPuff(patch + Random::Shared().InSphere() * 0.035f, hub.Forward(), 5, {0.09f, 0.075f, 0.06f, 0.75f},
                            0.65f);
    SoundManager::PlayRandomRubberHit(patch);
    BreakawayPart::PlayBreakFx(patch);
}

// ---- The bare rim

void SheddingTyre::ResolveRimDimensions() {
    const auto fitted = [&](float radius) { return std::max(std::min(radius, 0.9f * wheel_->radius), 0.1f); };
    rimRadius_ = fitted(std::max(wheel_->rimRadius, 0.43f * wheel_->radius));
    rimWidth_ = wheel_->width;
    const auto model = TyreModel::Of(*wheel_);
    if (!model || !model->rimSlot) return;

    const Vec3 axle = SmallestSpreadAxis(model->mesh), scale = model->renderer.GetTransform().WorldScale();
    float radius = 0, low = kInfinity, high = -kInfinity;
    for (const uint32_t index : TruckFailureUtility::IndicesOf(model->mesh, *model->rimSlot)) {
        const Vec3 point = model->mesh.points[index] * scale;
        radius = std::max(radius, Length(FromAxle(point, axle)));
        low = std::min(low, Dot(point, axle)), high = std::max(high, Dot(point, axle));
    }
    if (radius > 0.05f) rimRadius_ = fitted(radius);
    if (low < high) rimWidth_ = high - low;
}

// The wheel no longer feels for the ground: a slippery capsule carries its corner.
void SheddingTyre::RideOnRim() {
    if (rimCollider_) return;
    wheel_->rimRide = true;
    rimMode_ = Undo([held = wheel_] {
        if (!held) return;
        held->rimRide = false;
        held->damageDustIntensity = 0;
    });
    Transform& hub = wheel_->GetTransform();
    rimCollider_ = SceneObject::Create("RimCollider", &hub);
    rimCollider_->SetLayer(engine::Layers::Index("TyreOff"));
    auto& capsule = rimCollider_->Add<CapsuleCollider>();
    const float scale = hub.WorldScale().y;
    capsule.SetDirection(0);
    capsule.SetRadius(1.25f * rimRadius_ / scale);
    capsule.SetHeight(std::max(rimWidth_, 2.5f * rimRadius_) / scale);
    capsule.SetMaterial(&Generator::Trucks::RimGrind());
    sparks_ = WheelScrapeSparks::Create("RimScrape", hub,
                                        {.radius = rimRadius_,
                                         .gate = wheel_,
                                         .smokeOnSpin = true,
                                         .sparkSizeScale = 0.3f,
                                         .localDustPuffs = true,
                                         .puffSizeScale = 0.55f});
}

void SheddingTyre::PrepareDetachedRim() {
    if (!rimCollider_) return;
    rimMode_ = {};
    sparks_ = {};
    rimCollider_->SetLayer(engine::Layers::Index("Wheel"));
    for (Collider* other : wheel_->GetAll<Collider>(Where::Below))
        if (&other->GetObject() != rimCollider_.Get()) other->SetEnabled(false);
}

}  // namespace game
