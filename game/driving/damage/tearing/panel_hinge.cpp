#include "game/driving/damage/tearing/panel_hinge.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/render/skinned.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

static constexpr float ChainMinSpan = 0.35f;  // metres: longer panels bend in their middle too
static constexpr float kAjar = 12;            // degrees by which the spring holds the panel open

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
    const float fold = chain ? span / 2 : span, toWorld = GetTransform().WorldScale().x;
    swing_.leaves[0] = {.length = fold * toWorld, .mass = (chain ? 0.7f : 1) * weight, .fastest = 10 - 7 * size};
    Wear(0);
    swing_.Kick(0, kickScale_ * Chance(4, 9));
    if (chain) {
        swing_.leaves[1] = {.length = (span - fold) * toWorld,
                            .mass = 0.5f * weight,
                            .fastest = 12 - 8 * size,
                            .hinge = {Motion::Limited, -8, 55, {7, 0.5f + 1.2f * size}, 6}};
        swing_.Kick(1, kickScale_ * Chance(2, 5));
    }
    BuildSkin(fold, chain);
}

// Near the border between two bones, the skin blends from one to the other.
void PanelHinge::BuildSkin(float fold, bool chain) {
    const auto addBone = [](const char* name, Transform& holder, Vec3 place) {
        Transform& bone = SceneObject::Create(name, &holder).GetTransform();
        bone.SetLocalPosition(place);
        return Ref(&bone);
    };
    std::vector<Ref<Transform>> bones{&GetTransform(), addBone("SwingBone", GetTransform(), seam_.point)};
    if (chain) bones.push_back(addBone("TipBone", *bones[1], bendDir_ * fold));
    std::copy(bones.begin() + 1, bones.end(), bones_.begin());

    MeshData& mesh = Piece().mesh->Edit(Channels::Weights);
    mesh.weights.clear();
    for (const Vec3 corner : mesh.points) {
        const float along = Dot(corner - seam_.point, bendDir_);
        const uint8_t bone = chain && along >= fold ? 2 : 1;
        const float u = Clamp01((along - (bone == 2 ? fold : 0) - 0.02f) / 0.12f), share = u * u * (3 - 2 * u);
        mesh.weights.push_back({{bone, uint8_t(bone - 1)}, {share, 1 - share}});
    }
    for (const Ref<Transform>& bone : bones) mesh.bindPoses.push_back(bone->WorldToLocal() * GetTransform().LocalToWorld());
    Piece().ShowSkinned().SetBones(std::move(bones));
}

void PanelHinge::Show(float share) {
    for (std::size_t i = 0; i < bones_.size(); i++)
        if (bones_[i])
            bones_[i]->SetLocalRotation(Quat::AngleAxis(Lerp(formerAngles_[i], swing_.leaves[i].angle, share), seam_.axis));
}

void PanelHinge::Hit(float impulse) {
    if (Detached()) return;
    swing_.Kick(0, kickScale_ * impulse * 0.05f * Chance(0.7f, 1.3f));
    swing_.Kick(1, kickScale_ * impulse * 0.03f * Chance(0.7f, 1.3f));
    if (neverBreak || Time::Now() - spawnedAt_ < 1) return;
    if (impulse > 430 - 150 * Worn()) Detach();
    else Wear(impulse * 0.006f * Chance(0.7f, 1.3f));
}

void PanelHinge::OnRespawn(Vec3, Vec3, Quat) {  // the panel goes along by itself, and at rest
    seamVelocity_.reset();
    placed_.reset();
}

void PanelHinge::OnLateUpdate() {
    Show(float(Time::StepFraction()));
    FollowPlacedTruck();
}

void PanelHinge::FollowPlacedTruck() {
    const Body* const truck = Piece().truck.Get();
    if (!truck || !truck->Kinematic()) return placed_.reset();
    if (!placed_) {
        placed_.emplace(truck->GetTransform());
    } else if (!placed_->Follow(truck->GetTransform(), Time::Delta())) {
        seamVelocity_.reset();
        swing_.ForgetTurn();
    }
}

void PanelHinge::OnPhysics() {
    const Body* const truck = Piece().truck.Get();
    if (!truck) return Detach();
    const Transform& panel = GetTransform();
    const Vec3 seam = panel.PointToWorld(seam_.point), axis = panel.DirectionToWorld(seam_.axis);
    const bool isPlaced = placed_ && truck->Kinematic();
    const Vec3 velocity = isPlaced ? placed_->VelocityAt(seam) : truck->VelocityAt(seam);
    const Vec3 spin = isPlaced ? placed_->Spin() : truck->Spin();
    const Vec3 accelerates = (velocity - seamVelocity_.value_or(velocity)) / Time::Delta();
    seamVelocity_ = velocity;
    for (std::size_t i = 0; i < formerAngles_.size(); i++) formerAngles_[i] = swing_.leaves[i].angle;
    swing_.Step({axis, panel.DirectionToWorld(bendDir_), Physics::Gravity() - accelerates, Dot(spin, axis)}, Time::Delta());

    if (neverBreak) return;
    const float swing = swing_.leaves[0].angle / swing_.leaves[0].hinge.high;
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
    const Drive spring{Lerp(baseSpring_, 6, Worn()), baseDamper_ * (1 - 0.4f * Worn())};
    swing_.leaves[0].hinge = {Motion::Limited, 0, baseLimitMax_ + 12 * Worn(), spring, kAjar};
}

void PanelHinge::UpdateSeam(Vec3 worldSeam) {
    if (Detached()) return;
    Transform& panel = GetTransform();
    panel.SetPosition(panel.Position() + worldSeam - panel.PointToWorld(seam_.point));
}

void PanelHinge::ComeLoose() {
    Show(1);
    Random& chance = Random::Shared();
    const Vec3 thrown = GetTransform().DirectionToWorld(bendDir_) * 1.5f + chance.InSphere();
    Piece().LetGo(1.2f, thrown, chance.InSphere() * 4);
    Destroy(&bones_[0]->GetObject());
}

void PanelHinge::Describe(Type<PanelHinge>& t) { t.Name("PanelHinge").Base<HangingPiece>(); }

}  // namespace game
