#include "game/driving/damage/tearing/panel_hinge.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/joint.h"
#include "engine/render/skinned.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

static constexpr float ChainMinSpan = 0.35f;  // metres: longer panels bend in their middle too
static constexpr float kAjar = 12;            // degrees at which the spring holds it
static constexpr float kLeftBehind = 0.4f;    // metres; no joint stretches so far

static float Chance(float low, float high) { return Random::Shared().Range(low, high); }

void PanelHinge::Init(const Seam& seam, int hitsToBreak) {
    _seam = {seam.point, Normalise(seam.axis), seam.bulk};
    if (_seam.axis == Vec3()) _seam.axis = Vec3::Right();
    _bendDir = seam.bulk - _seam.axis * Dot(seam.bulk, _seam.axis);
    if (Dot(_bendDir, _bendDir) < 1e-6f)
        _bendDir = Cross(_seam.axis, std::abs(_seam.axis.y) < 0.9f ? Vec3::Up() : Vec3::Right());
    _bendDir = Normalise(_bendDir);
    _strength = _initialStrength = Chance(5, 8) * float(hitsToBreak);

    float span = 0.0001f;
    for (const Vec3 corner : Piece().mesh->Data().points) span = std::max(span, Dot(corner - seam.point, _bendDir));
    // Long panels are heavy: they swing less far, and are kicked less.
    const float size = Clamp01((span - ChainMinSpan) / 0.75f), weight = 1 + 2 * size;
    _kickScale = 1 - 0.7f * size;
    _baseDamper = 1 + 1.8f * size;
    _baseLimitMax = 70 - 18 * size;
    _baseSpring = Chance(11, 14);

    const bool chain = span >= ChainMinSpan;
    const float fold = chain ? span / 2 : span;
    _swing = MakeBone({"SwingBone", 0, fold, (chain ? 0.7f : 1) * weight, 10 - 7 * size}, *Piece().truck);
    _swing.joint->SetConnectedMassScale(0.02f);  // it must hardly pull the truck
    Wear(0);
    Kick(_swing, Chance(4, 9));
    if (chain) {
        _tip = MakeBone({"TipBone", fold, span, 0.5f * weight, 12 - 8 * size}, *_swing.body);
        _tip.joint->SetAbout(Joint::X, {Motion::Limited, -8, 55, {7, 0.5f + 1.2f * size}, 6});
        Kick(_tip, Chance(2, 5));
    }
    BuildSkin(fold);
}

PanelHinge::Bone PanelHinge::MakeBone(const Section& section, Body& holder) {
    const Transform& panel = GetTransform();
    SceneObject& bone = SceneObject::Create(section.name);
    bone.MoveTo(GetObject().InScene());
    bone.SetLayer(GetObject().Layer());
    bone.GetTransform().SetPose(panel.PointToWorld(_seam.point + _bendDir * section.from), panel.Rotation());

    const float length = (section.to - section.from) * panel.WorldScale().x;
    auto& body = bone.Add<Body>();
    body.SetMass(section.mass);
    body.SetMaxSpin(section.maxSpin);
    body.SetInterpolated(true);
    body.SetCentreOfMass(_bendDir * (0.55f * length));
    body.SetInertia(Vec3::One() * std::max(section.mass * length * length / 12, 0.05f));  // it has no collider to give one
    body.SetVelocity(holder.VelocityAt(body.WorldCentreOfMass()));
    body.SetSpin(holder.Spin());

    auto& joint = bone.Add<HingeJoint>();
    joint.SetAxis(_seam.axis);
    joint.SetConnected(&holder);
    return {&body, &joint, section.from};
}

// Each bone takes over from the one before it within a hand's breadth.
void PanelHinge::BuildSkin(float fold) {
    MeshData& mesh = Piece().mesh->Edit(Channels::Weights);
    mesh.weights.clear();
    for (const Vec3 corner : mesh.points) {
        const float along = Dot(corner - _seam.point, _bendDir);
        const uint8_t bone = _tip.body && along >= fold ? 2 : 1;
        const float u = Clamp01((along - (bone == 2 ? fold : 0) - 0.02f) / 0.12f), share = u * u * (3 - 2 * u);
        mesh.weights.push_back({{bone, uint8_t(bone - 1)}, {share, 1 - share}});
    }
    std::vector<Ref<Transform>> bones{&GetTransform(), &_swing.body->GetTransform()};
    if (_tip.body) bones.push_back(&_tip.body->GetTransform());
    for (const Ref<Transform>& bone : bones) mesh.bindPoses.push_back(bone->WorldToLocal() * GetTransform().LocalToWorld());
    Piece().ShowSkinned().SetBones(std::move(bones));
}

void PanelHinge::Kick(const Bone& bone, float spin) const {
    if (bone.body) bone.body->AddTorque(GetTransform().DirectionToWorld(_seam.axis) * (spin * _kickScale), Push::Velocity);
}

void PanelHinge::Hit(float impulse) {
    if (Detached()) return;
    Kick(_swing, impulse * 0.05f * Chance(0.7f, 1.3f));
    Kick(_tip, impulse * 0.03f * Chance(0.7f, 1.3f));
    if (neverBreak || Time::Now() - _spawnedAt < 1) return;
    if (impulse > 430 - 150 * Worn()) Detach();
    else Wear(impulse * 0.006f * Chance(0.7f, 1.3f));
}

void PanelHinge::OnPhysics() {
    if (!_swing.joint || !_swing.joint->Connected()) return Detach();
    CatchUp();
    if (neverBreak) return;
    const float swing = _swing.joint->Angle() / _swing.joint->About(Joint::X).high;
    if (!_flapExtended && swing >= 0.85f) {
        _flapExtended = true;
        Wear(Chance(0.25f, 0.4f));
    } else if (swing < 0.35f) {
        _flapExtended = false;
    }
}

float PanelHinge::Worn() const { return Clamp01(1 - _strength / _initialStrength); }

// A worn panel hangs looser, swings farther and settles later.
void PanelHinge::Wear(float amount) {
    _strength -= amount;
    if (_strength <= 0) return Detach();
    if (!_swing.joint) return;
    const Drive spring{Lerp(_baseSpring, 6, Worn()), _baseDamper * (1 - 0.4f * Worn())};
    _swing.joint->SetAbout(Joint::X, {Motion::Limited, 0, _baseLimitMax + 12 * Worn(), spring, kAjar});
}

void PanelHinge::UpdateSeam(Vec3 worldSeam) {
    if (Detached()) return;
    Transform& panel = GetTransform();
    panel.SetPosition(panel.Position() + worldSeam - panel.PointToWorld(_seam.point));
    if (!_swing.joint || !_swing.joint->Connected()) return;
    _swing.joint->SetAutoAnchor(false);
    _swing.joint->SetConnectedAnchor(_swing.joint->Connected()->GetTransform().PointToLocal(worldSeam));
}

void PanelHinge::OnRespawn(Vec3 oldPivot, Vec3 newPivot, Quat deltaRot) {
    for (const Bone* bone : {&_swing, &_tip})
        if (bone->body) RespawnTargets::Carry(bone->body->GetTransform(), oldPivot, newPivot, deltaRot);
}

// Whoever puts the truck elsewhere without a word leaves the bones behind, and the panel would stretch across the arena.
void PanelHinge::CatchUp() {
    const Transform& panel = GetTransform();
    if (!_swing.body || Distance(_swing.body->GetTransform().Position(), panel.PointToWorld(_seam.point)) < kLeftBehind)
        return;
    for (const Bone* bone : {&_swing, &_tip}) {
        if (!bone->body) continue;
        bone->body->GetTransform().SetPose(panel.PointToWorld(_seam.point + _bendDir * bone->from), panel.Rotation());
        bone->body->SetVelocity(Piece().truck ? Piece().truck->VelocityAt(bone->body->WorldCentreOfMass()) : Vec3());
        bone->body->SetSpin({});
    }
}

void PanelHinge::ComeLoose() {
    CatchUp();
    Random& chance = Random::Shared();
    const Vec3 thrown = GetTransform().DirectionToWorld(_bendDir) * 1.5f + chance.InSphere();
    Piece().LetGo(1.2f, thrown, chance.InSphere() * 4);
    DestroyBones();
}

void PanelHinge::DestroyBones() {
    for (const Bone* bone : {&_swing, &_tip})
        if (bone->body) Destroy(&bone->body->GetObject());
}

void PanelHinge::OnDestroy() {
    HangingPiece::OnDestroy();
    DestroyBones();
}

void PanelHinge::Describe(Type<PanelHinge>& t) { t.Name("PanelHinge").Base<HangingPiece>(); }

}  // namespace game
