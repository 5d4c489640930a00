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
    Vec2 reach, bend, restore;  // the first in radii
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

bool MagicaTyreCarcass::Setup(Wheel& wheel, float pinRadiusFrac) {
    _wheel = &wheel;
    _moving = BuildPinning(Get<SkinnedMeshRenderer>()->SharedMesh()->Data(), pinRadiusFrac);
    _ground = SceneObject::Create("TyreGroundContact", &wheel.GetTransform());
    _cloth = &GetObject().Add<Cloth>();
    _cloth->plane = &_ground->GetTransform();
    _cloth->grain = 0.1f;  // which also ties the lugs to the carcass
    _cloth->settings.carried = 0.92f;
    _cloth->settings.damping = 0.5f;
    ApplyStrength(0);
    PositionGround();
    _cloth->Build();
    return _cloth->Valid();
}

void MagicaTyreCarcass::SetSeverity(int stage, float baseRadius, float radiusFloor) {
    _stage = std::max(_stage, stage);
    _baseRadius = std::max(baseRadius, 0.1f);
    _radiusFloor = radiusFloor;
    _lastStrength = -1;
}

void MagicaTyreCarcass::OnPhysics() {
    if (!_wheel || _wheel->broken) return;
    _wheel->angularVelocity = std::clamp(_wheel->angularVelocity, -SpinCap, SpinCap);
    FeedCompression();
}

void MagicaTyreCarcass::OnLateUpdate() {
    if (!_wheel || !_cloth || !_ground) return;
    PositionGround();
    const float strength = std::nearbyint(Clamp01(std::abs(_wheel->angularVelocity) / SpinForFullStrength) * 8) / 8;
    if (std::exchange(_lastStrength, strength) != strength) ApplyStrength(strength);
}

void MagicaTyreCarcass::PositionGround() const {
    Transform& ground = _ground->GetTransform();
    if (_wheel->hasContact && !_wheel->broken)
        ground.SetPose(_wheel->contactPoint, Quat::FromTo(Vec3::Up(), _wheel->contactNormal));
    else ground.SetPose(_wheel->GetTransform().Position() - Vec3::Up() * ParkDrop, {});
}

// The rubber reaches down to the ground, or as far as it can. That is worked out, not read from the cloth: cloth that nobody
// looks at stands still, and a truck must not drive differently for that.
void MagicaTyreCarcass::FeedCompression() const {
    const Vec3 hub = _wheel->GetTransform().Position();
    const float height = _wheel->hasContact ? Dot(hub - _wheel->contactPoint, _wheel->contactNormal) : kInfinity;
    const float floor = std::max(_radiusFloor, 1.08f * _wheel->rimRadius);
    _wheel->radius = Lerp(_wheel->radius, std::max(std::min(height, _baseRadius), floor), 1 - std::exp(-15 * Time::Delta()));
}

void MagicaTyreCarcass::ApplyStrength(float strength) {
    const auto& rubber = _stage ? kFlat : kLeak;
    const auto now = [&](Vec2 pair) { return Lerp(pair.x, pair.y, strength); };
    _cloth->settings.gravity = rubber.gravity;
    _cloth->settings.bend = now(rubber.bend);
    _cloth->settings.restore = now(rubber.restore);
    const std::span<float> reach = _cloth->Reach();
    for (std::size_t i = 0; i < reach.size(); i++) reach[i] = _moving[i] ? _baseRadius * now(rubber.reach) : 0;
}

void MagicaTyreCarcass::Describe(Type<MagicaTyreCarcass>& t) { t.Name("MagicaTyreCarcass").Base<Behaviour>(); }

// ---- Without cloth

static const Property FlatId("_FlatAmount"), ContactId("_ContactOS"), NormalId("_NormalOS"), AxleId("_AxleOS"),
    ParamsId("_DeformParams");

void TireDeflateWobble::Configure(Wheel& wheel, Material* material, float steadyFlat, bool pop) {
    _wheel = &wheel;
    _mat = material;
    _steady = steadyFlat;
    if (pop) _pop = 1, _flatVel = std::max(_flatVel, 2.5f);
    SetEnabled(material && material->Has(FlatId));
}

void TireDeflateWobble::OnUpdate() {
    if (!_mat || !_wheel) return;
    const float seconds = std::min(Time::Delta(), 0.05f);
    _flatVel += seconds * ((_steady - _flat) * 90 - 8 * _flatVel);
    _flat = std::max(_flat + seconds * _flatVel, 0.f);
    _pop = std::max(_pop - 2.5f * seconds, 0.f);

    const Transform &hub = _wheel->GetTransform(), &mesh = GetTransform();
    const float rim = _wheel->rimRadius > 0.01f ? _wheel->rimRadius : 0.6f * _wheel->radius, pulse = 1 + 0.8f * _pop;
    const auto set = [&](Property property, Vec3 value) { _mat->Set(property, Vec4{value.x, value.y, value.z, 0}); };
    _mat->Set(FlatId, _flat);
    set(ContactId, mesh.PointToLocal(_wheel->hasContact ? _wheel->contactPoint : hub.Position() - hub.Up() * rim));
    set(NormalId, mesh.DirectionToLocal(_wheel->hasContact ? _wheel->contactNormal : hub.Up()));
    set(AxleId, mesh.DirectionToLocal(hub.Right()));
    set(ParamsId, {0.6f * pulse, 0.35f * pulse, 6});
}

void TireDeflateWobble::Describe(Type<TireDeflateWobble>& t) { t.Name("TireDeflateWobble").Base<Behaviour>(); }

void FlatTyreBounce::Init(Wheel& wheel, float baseRadius, float radiusFloor) {
    _wheel = &wheel;
    _base = baseRadius;
    _floor = radiusFloor;
    _seed = Random::Shared().Range(0.f, 100.f);
}

void FlatTyreBounce::OnPhysics() {
    if (!_wheel || _wheel->broken) return;
    const float spin = std::abs(_wheel->angularVelocity), at = _spinPhase += spin * Time::Delta();
    const float wave = 0.6f * std::sin(at) + 0.28f * std::sin(2.3f * at + _seed) + 0.14f * std::sin(4.7f * at + 2 * _seed);
    const float thump = wave * 0.12f - 0.02f + (Noise(_seed, 6 * float(Time::Now())) - 0.5f) * 0.12f;
    _wheel->radius = std::max(_floor, _base * (1 + Clamp01(0.25f * spin + 0.2f) * thump));
}

void FlatTyreBounce::Describe(Type<FlatTyreBounce>& t) { t.Name("FlatTyreBounce").Base<Behaviour>(); }

}  // namespace game
