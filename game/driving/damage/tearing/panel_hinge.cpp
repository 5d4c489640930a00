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
static constexpr float kAjar = 12;            // degrees by which the spring holds the panel open
static constexpr float kLeftBehind = 0.4f;    // metres; no joint stretches so far

static float Chance(float low, float high) { return Random::Shared().Range(low, high); }

void PanelHinge::Init(const Seam& seam, int hitsToBreak) {
    seam_ = {seam.point, Normalise(seam.axis), seam.bulk};
    if (seam_.axis == Vec3()) seam_.axis = Vec3::Right();
    bendDir_ = seam.bulk - seam_.axis * Dot(seam.bulk, seam_.axis);
    if (Dot(bendDir_, bendDir_) < 1e-6f)
        bendDir_ = Cross(seam_.axis, std::abs(seam_.axis.y) < 0.9f ? Vec3::Up() : Vec3::Right());
    bendDir_ = Normalise(bendDir_);
    strength_ = initialStrength_ = Chance(5, 8) * float(hitsToBreak);

    float span = 0.0001f;
    for (const Vec3 corner : Piece().mesh->Data().points) span = std::max(span, Dot(corner - seam.point, bendDir_));
    // Long panels are heavy: they swing less far, and are kicked less.
    const float size = Clamp01((span - ChainMinSpan) / 0.75f), weight = 1 + 2 * size;
    kickScale_ = 1 - 0.7f * size;
    baseDamper_ = 1 + 1.8f * size;
    baseLimitMax_ = 70 - 18 * size;
    baseSpring_ = Chance(11, 14);

    const bool chain = span >= ChainMinSpan;
    const float fold = chain ? span / 2 : span;
    swing_ = MakeBone({"SwingBone", 0, fold, (chain ? 0.7f : 1) * weight, 10 - 7 * size}, *Piece().truck);
    swing_.joint->SetConnectedMassScale(0.02f);  // small, so that the panel hardly pulls the truck
    Wear(0);
    Kick(swing_, Chance(4, 9));
    if (chain) {
        tip_ = MakeBone({"TipBone", fold, span, 0.5f * weight, 12 - 8 * size}, *swing_.body);
        tip_.joint->SetAbout(Joint::X, {Motion::Limited, -8, 55, {7, 0.5f + 1.2f * size}, 6});
        Kick(tip_, Chance(2, 5));
    }
    BuildSkin(fold);
}

PanelHinge::Bone PanelHinge::MakeBone(const Section& section, Body& holder) {
    const Transform& panel = GetTransform();
    SceneObject& bone = SceneObject::Create(section.name);
    bone.MoveTo(GetObject().InScene());
    bone.SetLayer(GetObject().Layer());
    bone.GetTransform().SetPose(panel.PointToWorld(seam_.point + bendDir_ * section.from), panel.Rotation());

    const float length = (section.to - section.from) * panel.WorldScale().x;
    auto& body = bone.Add<Body>();
    body.SetMass(section.mass);
    body.SetMaxSpin(section.maxSpin);
    body.SetInterpolated(true);
    body.SetCentreOfMass(bendDir_ * (0.55f * length));
    body.SetInertia(Vec3::One() * std::max(section.mass * length * length / 12,
                                           0.05f));  // without a collider, a body has no inertia of its own
    body.SetVelocity(holder.VelocityAt(body.WorldCentreOfMass()));
    body.SetSpin(holder.Spin());

    auto& joint = bone.Add<HingeJoint>();
    joint.SetAxis(seam_.axis);
    joint.SetConnected(&holder);
    return {&body, &joint, section.from};
}

// Near the border between two bones, the skin blends from one to the other.
void PanelHinge::BuildSkin(float fold) {
    MeshData& mesh = Piece().mesh->Edit(Channels::Weights);
    mesh.weights.clear();
    for (const Vec3 corner : mesh.points) {
        const float along = Dot(corner - seam_.point, bendDir_);
        const uint8_t bone = tip_.body && along >= fold ? 2 : 1;
        const float u = Clamp01((along - (bone == 2 ? fold : 0) - 0.02f) / 0.12f), share = u * u * (3 - 2 * u);
        mesh.weights.push_back({{bone, uint8_t(bone - 1)}, {share, 1 - share}});
    }
    std::vector<Ref<Transform>> bones{&GetTransform(), &swing_.body->GetTransform()};
    if (tip_.body) bones.push_back(&tip_.body->GetTransform());
    for (const Ref<Transform>& bone : bones) mesh.bindPoses.push_back(bone->WorldToLocal() * GetTransform().LocalToWorld());
    Piece().ShowSkinned().SetBones(std::move(bones));
}

void PanelHinge::Kick(const Bone& bone, float spin) const {
    if (bone.body) bone.body->AddTorque(GetTransform().DirectionToWorld(seam_.axis) * (spin * kickScale_), Push::Velocity);
}

void PanelHinge::Hit(float impulse) {
    if (Detached()) return;
    Kick(swing_, impulse * 0.05f * Chance(0.7f, 1.3f));
    Kick(tip_, impulse * 0.03f * Chance(0.7f, 1.3f));
    if (neverBreak || Time::Now() - spawnedAt_ < 1) return;
    if (impulse > 430 - 150 * Worn()) Detach();
    else Wear(impulse * 0.006f * Chance(0.7f, 1.3f));
}

void PanelHinge::OnPhysics() {
    if (!swing_.joint || !swing_.joint->Connected()) return Detach();
    CatchUp();
    if (neverBreak) return;
    const float swing = swing_.joint->Angle() / swing_.joint->About(Joint::X).high;
    if (!flapExtended_ && swing >= 0.85f) {
        flapExtended_ = true;
        Wear(Chance(0.25f, 0.4f));
    } else if (swing < 0.35f) {
        flapExtended_ = false;
    }
}

float PanelHinge::Worn() const { return Clamp01(1 - strength_ / initialStrength_); }

// A worn panel hangs looser, swings farther and settles later.
void PanelHinge::Wear(float amount) {
    strength_ -= amount;
    if (strength_ <= 0) return Detach();
    if (!swing_.joint) return;
    const Drive spring{Lerp(baseSpring_, 6, Worn()), baseDamper_ * (1 - 0.4f * Worn())};
    swing_.joint->SetAbout(Joint::X, {Motion::Limited, 0, baseLimitMax_ + 12 * Worn(), spring, kAjar});
}

void PanelHinge::UpdateSeam(Vec3 worldSeam) {
    if (Detached()) return;
    Transform& panel = GetTransform();
    panel.SetPosition(panel.Position() + worldSeam - panel.PointToWorld(seam_.point));
    if (!swing_.joint || !swing_.joint->Connected()) return;
    swing_.joint->SetAutoAnchor(false);
    swing_.joint->SetConnectedAnchor(swing_.joint->Connected()->GetTransform().PointToLocal(worldSeam));
}

void PanelHinge::OnRespawn(Vec3 oldPivot, Vec3 newPivot, Quat deltaRot) {
    for (const Bone* bone : {&swing_, &tip_})
        if (bone->body) RespawnTargets::Carry(bone->body->GetTransform(), oldPivot, newPivot, deltaRot);
}

// If other code moves the truck without reporting a respawn, the bones stay behind, and the panel would stretch across the
// arena.
void PanelHinge::CatchUp() {
    const Transform& panel = GetTransform();
    if (!swing_.body || Distance(swing_.body->GetTransform().Position(), panel.PointToWorld(seam_.point)) < kLeftBehind)
        return;
    for (const Bone* bone : {&swing_, &tip_}) {
        if (!bone->body) continue;
        bone->body->GetTransform().SetPose(panel.PointToWorld(seam_.point + bendDir_ * bone->from), panel.Rotation());
        bone->body->SetVelocity(Piece().truck ? Piece().truck->VelocityAt(bone->body->WorldCentreOfMass()) : Vec3());
        bone->body->SetSpin({});
    }
}

void PanelHinge::ComeLoose() {
    CatchUp();
    Random& chance = Random::Shared();
    const Vec3 thrown = GetTransform().DirectionToWorld(bendDir_) * 1.5f + chance.InSphere();
    Piece().LetGo(1.2f, thrown, chance.InSphere() * 4);
    DestroyBones();
}

void PanelHinge::DestroyBones() {
    for (const Bone* bone : {&swing_, &tip_})
        if (bone->body) Destroy(&bone->body->GetObject());
}

void PanelHinge::OnDestroy() {
    HangingPiece::OnDestroy();
    DestroyBones();
}

void PanelHinge::Describe(Type<PanelHinge>& t) { t.Name("PanelHinge").Base<HangingPiece>(); }

}  // namespace game
