#include "game/driving/damage/tearing/panel_hinge.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/joint.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static float Chance(float low, float high) { return Random::Shared().Range(low, high); }

void PanelHinge::Init(Body& truck, Vec3 seam, Vec3 axis, Vec3 bulk, int hitsToBreak) {
    truck_ = &truck;
    seam_ = seam;
    axis_ = Normalise(axis);
    bulk_ = Normalise(bulk - axis_ * Dot(bulk, axis_));
    _strength = _initialStrength = Chance(5, 8) * float(hitsToBreak);
    _spawnedAt = Time::Now();

    float span = 0.05f;
    for (const Vec3 corner : Get<MeshFilter>()->SharedMesh()->Data().points)
        span = std::max(span, Dot(corner - seam, bulk_));
    // Long panels are heavy: they swing less far, and are kicked less.
    const float size = Clamp01((span - 0.35f) / 0.75f), mass = 1 + 2 * size;
    _kickScale = 1 - 0.7f * size;
    _baseDamper = 1 + 1.8f * size;
    _baseLimitMax = 70 - 18 * size;
    _baseSpring = Chance(11, 14);

    auto& body = GetObject().Add<Body>();
    body.SetMass(mass);
    body.SetMaxSpin(10 - 7 * size);
    body.SetInterpolated(true);
    body.SetCentreOfMass(seam + bulk_ * (0.55f * span));
    const float inertia = std::max(mass * span * span / 12, 0.05f);
    body.SetInertia({inertia, inertia, inertia});
    body.SetVelocity(truck.VelocityAt(GetTransform().PointToWorld(seam)));
    body.SetSpin(truck.Spin());

    auto& hinge = GetObject().Add<HingeJoint>();
    hinge.SetAnchor(seam);
    hinge.SetAxis(axis_);
    hinge.SetConnectedMassScale(0.02f);
    hinge.SetAbout(Joint::X, {Motion::Limited, 0, _baseLimitMax, {_baseSpring, _baseDamper}, 12});
    hinge.SetConnected(&truck);
    body.AddTorque(GetTransform().DirectionToWorld(axis_) * (Chance(4, 9) * _kickScale), Push::Velocity);
}

void PanelHinge::Hit(float impulse) {
    auto* body = Get<Body>();
    if (_broken || !body) return;
    const Vec3 axis = GetTransform().DirectionToWorld(axis_);
    body->AddTorque(axis * (impulse * 0.05f * _kickScale * Chance(0.7f, 1.3f)), Push::Velocity);
    if (Time::Now() - _spawnedAt < 1) return;
    const float worn = Clamp01(1 - _strength / _initialStrength);
    if (impulse > 430 - 150 * worn) BreakAway();
    else Wear(impulse * 0.006f * Chance(0.7f, 1.3f));
}

void PanelHinge::OnPhysics() {
    if (_broken) return;
    const auto* hinge = Get<HingeJoint>();
    if (!hinge || !hinge->Connected()) return BreakAway();
    const float swing = hinge->Angle() / hinge->About(Joint::X).high;
    if (!_flapExtended && swing >= 0.85f) {
        _flapExtended = true;
        Wear(Chance(0.25f, 0.4f));
    } else if (swing < 0.35f) {
        _flapExtended = false;
    }
}

void PanelHinge::Wear(float amount) {
    _strength -= amount;
    if (_strength <= 0) return BreakAway();
    const float worn = Clamp01(1 - _strength / _initialStrength);
    if (auto* hinge = Get<HingeJoint>())
        hinge->SetAbout(Joint::X, {Motion::Limited,
                                   0,
                                   _baseLimitMax + 12 * worn,
                                   {Lerp(_baseSpring, 6, worn), _baseDamper * (1 - 0.4f * worn)},
                                   12});
}

void PanelHinge::BreakAway() {
    if (std::exchange(_broken, true)) return;
    Destroy(Get<HingeJoint>());
    Destroy(Get<Body>());
    LaunchBreakaway(GetObject(), truck_.Get(), {});
    Destroy(this);
}

void PanelHinge::Describe(Type<PanelHinge>& t) { t.Name("PanelHinge").Base<Behaviour>(); }

void LaunchBreakaway(SceneObject& piece, const Body* truck, Vec3 impact) {
    Transform& place = piece.GetTransform();
    place.SetParent(nullptr, Keep::World);
    const Bounds box = piece.Get<MeshFilter>()->SharedMesh()->Data().box;
    auto& collider = piece.Add<BoxCollider>();
    collider.SetCentre(box.centre);
    collider.SetSize({std::max(2 * box.half.x, 0.04f), std::max(2 * box.half.y, 0.04f), std::max(2 * box.half.z, 0.04f)});

    Random& chance = Random::Shared();
    const Vec3 centre = place.PointToWorld(box.centre);
    const Vec3 out = truck ? Normalise(centre - truck->WorldCentreOfMass()) : Vec3::Up();
    const Vec3 along = Dot(impact, impact) > 1e-4f ? Normalise(impact) : out;
    const Vec3 away = Normalise(out + chance.InSphere() * 0.6f) * chance.Range(2.5f, 6.5f);
    const Vec3 carried = along * (std::min(Length(impact), 22.f) * chance.Range(0.25f, 0.5f));
    auto& body = piece.Add<Body>();
    body.SetMass(chance.Range(1.f, 3.f));
    body.SetInterpolated(true);
    body.SetVelocity((truck ? truck->Velocity() : Vec3()) + away + carried + Vec3::Up() * chance.Range(0.5f, 2.5f));
    body.SetSpin(chance.InSphere() * 14);
    SoundManager::PlayRandomMetalHitSmall(centre);
}

}  // namespace game
