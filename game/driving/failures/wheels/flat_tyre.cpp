#include "game/driving/failures/wheels/flat_tyre.h"

#include <algorithm>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/cloth.h"
#include "engine/render/material.h"
#include "engine/render/skinned.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/failures/wheels/tyre_model.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr float SpinCap = 11, SpinForFullStrength = 8;  // rad/s
static constexpr float ParkDrop = 1000;                        // metres: out of the way while the wheel is in the air

// Pairs are for a wheel at rest and a fast one: spinning stiffens the rubber.
static constexpr struct {
    float gravity;
    Vec2 reach, bend, restore;  // `reach` is in radii
} kLeak{2.5f, {0.18f, 0.12f}, {0.42f, 0.4f}, {0.36f, 0.36f}}, kFlat{5, {0.3f, 0.2f}, {0.15f, 0.25f}, {0.14f, 0.22f}};

std::vector<bool> MagicaTyreCarcass::BuildPinning(const MeshData& tread, float pinRadiusFrac) {
    if (tread.points.empty()) return {};
    const auto radius = [axle = SmallestSpreadAxis(tread)](Vec3 point) { return Length(FromAxle(point, axle)); };
    const auto [inner, outer] = std::ranges::minmax(tread.points, {}, radius);
    const float pinned = Lerp(radius(inner), radius(outer), pinRadiusFrac);
    std::vector<bool> moving;
    for (const Vec3 point : tread.points) moving.push_back(radius(point) > pinned + 1e-5f);
    return moving;
}

MagicaTyreCarcass::Pattern MagicaTyreCarcass::Cut(const MeshData& tread) {
    constexpr float kGrain = 0.1f;  // metres: points so close to each other move as one, which ties the lugs to the carcass
    return CutCloth(tread, kGrain);
}

bool MagicaTyreCarcass::Setup(Wheel& wheel, float pinRadiusFrac, Pattern pattern) {
    wheel_ = &wheel;
    moving_ = BuildPinning(Get<SkinnedMeshRenderer>()->SharedMesh()->Data(), pinRadiusFrac);
    ground_ = SceneObject::Create("TyreGroundContact", &wheel.GetTransform());
    cloth_ = &GetObject().Add<Cloth>();
    cloth_->plane = &ground_->GetTransform();
    cloth_->pattern = std::move(pattern);
    cloth_->settings.carried = 0.92f;
    cloth_->settings.damping = 0.5f;
    ApplyStrength(0);
    PositionGround();
    cloth_->Build();
    return cloth_->Valid();
}

void MagicaTyreCarcass::SetSeverity(int stage, float baseRadius, float radiusFloor) {
    stage_ = std::max(stage_, stage);
    baseRadius_ = std::max(baseRadius, 0.1f);
    radiusFloor_ = radiusFloor;
    lastStrength_ = -1;
}

void MagicaTyreCarcass::OnPhysics() {
    if (!wheel_ || wheel_->broken) return;
    wheel_->angularVelocity = std::clamp(wheel_->angularVelocity, -SpinCap, SpinCap);
    FeedCompression();
}

void MagicaTyreCarcass::OnLateUpdate() {
    if (!wheel_ || !cloth_ || !ground_) return;
    PositionGround();
    const float strength = std::nearbyint(Clamp01(std::abs(wheel_->angularVelocity) / SpinForFullStrength) * 8) / 8;
    if (std::exchange(lastStrength_, strength) != strength) ApplyStrength(strength);
}

void MagicaTyreCarcass::PositionGround() const {
    Transform& ground = ground_->GetTransform();
    if (wheel_->contact.hasContact && !wheel_->broken)
        ground.SetPose(wheel_->contact.contactPoint, Quat::FromTo(Vec3::Up(), wheel_->contact.contactNormal));
    else ground.SetPose(wheel_->GetTransform().Position() - Vec3::Up() * ParkDrop, {});
}

// The rubber reaches down to the ground, or as far as it can. That is worked out, not read from the cloth: cloth that nobody
// looks at stands still, and a truck must not drive differently for that.
void MagicaTyreCarcass::FeedCompression() const {
    const Vec3 hub = wheel_->GetTransform().Position();
    const float height =
        wheel_->contact.hasContact ? Dot(hub - wheel_->contact.contactPoint, wheel_->contact.contactNormal) : kInfinity;
    const float floor = std::max(radiusFloor_, 1.08f * wheel_->rimRadius);
    wheel_->radius = Lerp(wheel_->radius, std::max(std::min(height, baseRadius_), floor), 1 - std::exp(-15 * Time::Delta()));
}

void MagicaTyreCarcass::ApplyStrength(float strength) {
    const auto& rubber = stage_ ? kFlat : kLeak;
    const auto now = [&](Vec2 pair) { return Lerp(pair.x, pair.y, strength); };
    cloth_->settings.gravity = rubber.gravity;
    cloth_->settings.bend = now(rubber.bend);
    cloth_->settings.restore = now(rubber.restore);
    const std::span<float> reach = cloth_->Reach();
    for (std::size_t i = 0; i < reach.size(); i++) reach[i] = moving_[i] ? baseRadius_ * now(rubber.reach) : 0;
}

void MagicaTyreCarcass::Describe(Type<MagicaTyreCarcass>& t) { t.Name("MagicaTyreCarcass").Base<Behaviour>(); }

// ---- Without cloth

static const Property FlatId("_FlatAmount"), ContactId("_ContactOS"), NormalId("_NormalOS"), AxleId("_AxleOS"),
    ParamsId("_DeformParams");

void TireDeflateWobble::Configure(Wheel& wheel, Material* material, float steadyFlat, bool pop) {
    wheel_ = &wheel;
    mat_ = material;
    steady_ = steadyFlat;
    if (pop) pop_ = 1, flatVel_ = std::max(flatVel_, 2.5f);
    SetEnabled(material && material->Has(FlatId));
}

void TireDeflateWobble::OnUpdate() {
    if (!mat_ || !wheel_) return;
    const float seconds = std::min(Time::Delta(), 0.05f);
    flatVel_ += seconds * ((steady_ - flat_) * 90 - 8 * flatVel_);
    flat_ = std::max(flat_ + seconds * flatVel_, 0.f);
    pop_ = std::max(pop_ - 2.5f * seconds, 0.f);

    const Transform &hub = wheel_->GetTransform(), &mesh = GetTransform();
    const float rim = wheel_->rimRadius > 0.01f ? wheel_->rimRadius : 0.6f * wheel_->radius, pulse = 1 + 0.8f * pop_;
    const auto set = [&](Property property, Vec3 value) { mat_->Set(property, Vec4{value.x, value.y, value.z, 0}); };
    mat_->Set(FlatId, flat_);
    set(ContactId,
        mesh.PointToLocal(wheel_->contact.hasContact ? wheel_->contact.contactPoint : hub.Position() - hub.Up() * rim));
    set(NormalId, mesh.DirectionToLocal(wheel_->contact.hasContact ? wheel_->contact.contactNormal : hub.Up()));
    set(AxleId, mesh.DirectionToLocal(hub.Right()));
    set(ParamsId, {0.6f * pulse, 0.35f * pulse, 6});
}

void TireDeflateWobble::Describe(Type<TireDeflateWobble>& t) { t.Name("TireDeflateWobble").Base<Behaviour>(); }

void FlatTyreBounce::Init(Wheel& wheel, float baseRadius, float radiusFloor) {
    wheel_ = &wheel;
    base_ = baseRadius;
    floor_ = radiusFloor;
    seed_ = Random::Shared().Range(0.f, 100.f);
}

void FlatTyreBounce::OnPhysics() {
    if (!wheel_ || wheel_->broken) return;
    const float spin = std::abs(wheel_->angularVelocity), at = spinPhase_ += spin * Time::Delta();
    const float wave = 0.6f * std::sin(at) + 0.28f * std::sin(2.3f * at + seed_) + 0.14f * std::sin(4.7f * at + 2 * seed_);
    const float thump = wave * 0.12f - 0.02f + (Noise(seed_, 6 * float(Time::Now())) - 0.5f) * 0.12f;
    wheel_->radius = std::max(floor_, base_ * (1 + Clamp01(0.25f * spin + 0.2f) * thump));
}

void FlatTyreBounce::Describe(Type<FlatTyreBounce>& t) { t.Name("FlatTyreBounce").Base<Behaviour>(); }

}  // namespace game
