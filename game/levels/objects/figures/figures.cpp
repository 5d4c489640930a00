#include "game/levels/objects/figures/figures.h"

#include <algorithm>

#include "engine/audio/source.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/joint.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

void ZombieArmMovement::OnStart() {
    std::erase_if(armMovers, [](const auto& arm) { return !arm; });
    const TruckRoot* const truck = GetTransform().Root().Get<TruckRoot>(Where::Below);
    if (!truck) return;
    if (truck->chassis && truck->chassis->Kinematic())
        for (const auto& arm : armMovers) arm->Get<Body>()->SetKinematic(true);
    counter_ = 1;
    MoveHand();
}

void ZombieArmMovement::MoveHand(int) {
    const bool limited = counter_++ % 2;
    if (!limited) Growl();
    StartRoutine(limited ? Swing(1.5f, 20) : Swing(10, 70));
}

Task<> ZombieArmMovement::Swing(float direction, float highLimit) {
    constexpr float lerpDuration = 0.5f;
    std::optional<float> start;
    for (const auto& arm : armMovers) {
        if (!arm) continue;
        arm->Get<Body>()->AddForce({0, direction * 10, 0}, Push::Impulse);
        if (!start) start = arm->About(Joint::X).target;
    }
    for (float time = 0; start && time < lerpDuration; co_await NextFrame()) {
        const float share = (time += Time::Delta()) / lerpDuration;
        for (const auto& arm : armMovers) {
            if (!arm) continue;
            JointAxis swing = arm->About(Joint::X);
            swing.low = MoveTowards(swing.low, -20, share * 20);
            swing.high = MoveTowards(swing.high, highLimit, share * 20);
            swing.target = *start + DeltaAngle(*start, direction * 20) * Clamp01(share);
            swing.drive.spring = direction * 50, swing.drive.damper = 1;
            arm->SetAbout(Joint::X, swing);
            for (const auto across : {Joint::Y, Joint::Z}) {
                JointAxis axis = arm->About(across);
                axis.drive = swing.drive;
                arm->SetAbout(across, axis);
            }
        }
    }
}

void ZombieArmMovement::Growl() {
    if (!zombieSFX) return;
    if (!zombieSFX->Clip()) {
        auto fresh = zombieGrowls;
        std::erase(fresh, previousClip_);
        zombieSFX->SetClip(fresh.empty() ? previousClip_ : fresh[std::size_t(Random::Shared().Range(0, int(fresh.size())))]);
    }
    previousClip_ = zombieSFX->Clip();
    if (!previousClip_) return;
    zombieSFX->Play();
    CancelCalls();
    Call(&ZombieArmMovement::ClearGrowl, previousClip_->Length());
}

void ZombieArmMovement::ClearGrowl() {
    if (zombieSFX && zombieSFX->Clip() == previousClip_) zombieSFX->SetClip({});
}

void ZombieEyes::OnStart() {
    for (const auto& eye : eyes) originalRotations_.push_back(eye->Rotation());
}

void ZombieEyes::OnDestroy() { Destroy(ownTarget_.Get()); }

void ZombieEyes::PlaceTarget() {
    if (!eyeTarget) ownTarget_ = &SceneObject::Create("Target"), eyeTarget = &ownTarget_->GetTransform();
    const CameraBase* const camera = Generator::Cameras::CurrentCamera();
    if (!camera || eyeTarget->Parent() == &camera->GetTransform()) return eyeTarget->GetObject().SetActive(true);
    eyeTarget->SetParent(&camera->GetTransform(), Keep::World);
    eyeTarget->SetLocalPosition({});
}

void ZombieEyes::OnUpdate() {
    const float seconds = Time::Delta();
    if (lookAtTimer_ < lookAtDelay) return void(lookAtTimer_ += seconds);
    PlaceTarget();
    const Vec3 way = eyeTarget->Position() - GetTransform().Position();
    const bool ahead = looksAheadFor_ > 0, follows = !ahead && Angle(GetTransform().Forward(), way) < maxAngle;
    for (std::size_t i = 0; i < eyes.size(); i++)
        eyes[i]->SetRotation(TurnTowards(eyes[i]->Rotation(), follows ? Quat::Look(way) : originalRotations_[i],
                                         (ahead ? 750 : 500) * seconds));
    if (ahead) looksAheadFor_ -= seconds;
    else if (Random::Shared().Range(0, 500) == 0) looksAheadFor_ = Random::Shared().Range(2.f, 4.f);
}

void LionHair::Refresh() {
    static const Property kRotation{"_Rotation"}, kSpeed{"_Speed"};
    const Body* const body = Get<Body>(Where::Above);
    Material* const material = Get<MeshRenderer>()->SharedMaterial();
    if (!body || !material) return;
    material->Set(kRotation, Quat::Look(body->Velocity()).Angles().y);
    material->Set(kSpeed, Length(body->Velocity()) / 20);
}

void ZombieArmMovement::Describe(Type<ZombieArmMovement>& t) {
    t.Name("ZombieArmMovement").Base<Behaviour>();
    t.Field("armMovers", &ZombieArmMovement::armMovers);
    t.Field("zombieGrowls", &ZombieArmMovement::zombieGrowls);
    t.Field("zombieSFX", &ZombieArmMovement::zombieSFX);
    t.Method("MoveHand", &ZombieArmMovement::MoveHand);
}

void ZombieEyes::Describe(Type<ZombieEyes>& t) {
    t.Name("ZombieEyes").Base<Behaviour>();
    t.Field("eyes", &ZombieEyes::eyes);
    t.Field("eyeTarget", &ZombieEyes::eyeTarget);
    t.Field("lookAtDelay", &ZombieEyes::lookAtDelay);
    t.Field("maxAngle", &ZombieEyes::maxAngle);
}

void LionHair::Describe(Type<LionHair>& t) { t.Name("LionHair").Base<Behaviour>(); }

}  // namespace game
