// Taking the scene off the simulation, and giving it back.
#include "game/replay/playback/replay_stage.h"

#include <algorithm>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/camera.h"
#include "engine/scene/animation.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/tearing/damage_piece.h"
#include "game/driving/failures/wreckage.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/moving/rotate_object.h"

using namespace engine;

namespace game {

ReplayStage::ReplayStage(ReplayRecording& recording, const RootSet& rootsAtStart)
    : recording_(recording), props_(recording) {
    BuildGroups();
    for (int i = 0; recording.HasTruck(i); i++)
        if (recording.trucks[i].live) TakeTruck(i);
    for (ReplayTrack& track : recording.tracks) TakeTrack(track);
    for (int i = 0; i < int(recording.damageRefs.size()); i++) TakeTarget(i);
    HoldTracked();
    for (Collider* collider : Find::All<Collider>()) {
        if (!collider->Trigger() || !collider->Enabled()) continue;
        collider->SetEnabled(false);
        disabledTriggers_.push_back(collider);
    }
    // Repaired first: that removes the parts that failures have strewn about, which must not be hidden instead.
    for (const Group& group : groups_)
        if (group.truck >= 0) Straighten(group);
    ResetMachinery();
    HideDebris(rootsAtStart);
    rootsAtBegin_ = LoadedRootSet();
}

void ReplayStage::BuildGroups() {
    for (int truck = 0; recording_.HasTruck(truck); truck++) {
        groupOfTruck_.push_back(int(groups_.size()));
        groups_.push_back({.truck = truck, .stale = true});
    }
    for (const ReplayDamageRef& ref : recording_.damageRefs) {
        if (ref.truck < 0) groups_.push_back({.truck = -1});
        const int group = ref.truck < 0 ? int(groups_.size()) - 1 : groupOfTruck_[ref.truck];
        groups_[group].refs.push_back(int(groupOfRef_.size()));
        groupOfRef_.push_back(group);
    }
    for (const ReplayEvent& event : recording_.events)
        if (Group* group = GroupOf(event)) group->stale = true;
}

void ReplayStage::TakeTruck(int index) {
    const TruckRoot& car = *recording_.trucks[index].live;
    trucks_.emplace_back(recording_, index);
    protectedRoots_.insert(&car.GetTransform().Root().GetObject());
    for (DamageTarget* target : car.GetAll<DamageTarget>(Where::Below, Inactive::Include)) Suppress(*target);
    for (Body* body : car.GetAll<Body>(Where::Below, Inactive::Include)) Hold(*body);
}

void ReplayStage::TakeTrack(ReplayTrack& track) {
    if (track.pieceRef >= 0) {
        track.live = nullptr;  // not there until playback tears the piece off again
        pieceTracks_[{track.pieceRef, track.pieceSeq}] = &track;
    }
    if (!track.live) return;
    protectedRoots_.insert(&track.live->Root().GetObject());
    protectedRoots_.insert(&track.live->GetObject());  // a wheel becomes a root when it comes off
    if (track.truck >= 0) return;
    SwitchOff(track.live->Get<Animator>());
    SwitchOff(track.live->Get<Animation>());
    SwitchOff(track.live->Get<RotateObject>());
}

void ReplayStage::TakeTarget(int ref) {
    DamageTarget* const target = recording_.damageRefs[ref].live.Get();
    if (!target) return;
    Suppress(*target);
    pieceHandlers_.push_back(target->onPieceDetached.Add([this, ref](int seq, SceneObject& piece) {
        if (const auto track = pieceTracks_.find({ref, seq}); track != pieceTracks_.end())
            track->second->live = &piece.GetTransform();
    }));
}

void ReplayStage::Suppress(DamageTarget& target) {
    if (!suppressed_.contains(&target)) suppressed_[&target] = {target.suppressStructuralDamage, target.hits};
    target.suppressStructuralDamage = true;
}

void ReplayStage::Hold(Body& body) {
    bodies_.try_emplace(&body, BodyState{body.Kinematic(), body.Interpolated()});
    if (!body.Kinematic()) body.SetKinematic(true);
    if (body.Interpolated()) body.SetInterpolated(false);
}

void ReplayStage::HoldTracked() {
    for (const ReplayTrack& track : recording_.tracks)
        if (Body* body = track.live ? track.live->Get<Body>() : nullptr) Hold(*body);
}

void ReplayStage::SwitchOff(Behaviour* behaviour) {
    if (!behaviour || !behaviour->Enabled()) return;
    behaviour->SetEnabled(false);
    disabledBehaviours_.push_back(behaviour);
}

// ---- Debris

bool ReplayStage::IsDebrisRoot(const SceneObject& root) const {
    return root.ActiveSelf() && !protectedRoots_.contains(const_cast<SceneObject*>(&root)) &&
           (root.Get<Body>(Where::Below) || root.Get<Wreckage>()) && !root.Get<Camera>(Where::Below, Inactive::Include) &&
           !root.Get<TruckRoot>(Where::Below, Inactive::Include);
}

void ReplayStage::HideDebris(const RootSet& rootsAtStart) {
    for (SceneObject* root : LoadedRoots()) {
        if (rootsAtStart.contains(root) || !IsDebrisRoot(*root)) continue;
        root->SetActive(false);
        hiddenDebris_.push_back(root);
    }
}

// Removes torn pieces that no track moves. With allKinds, also parts that fell off through failures: only a truck that was
// just repaired can do without them.
void ReplayStage::DestroyPlaybackDebris(bool allKinds) const {
    for (SceneObject* root : LoadedRoots()) {
        if (rootsAtBegin_.contains(root) || !IsDebrisRoot(*root) || !(allKinds || root->Get<DamagePiece>())) continue;
        const auto movesIt = [&](const auto& piece) { return piece.second->live.Get() == &root->GetTransform(); };
        if (std::ranges::none_of(pieceTracks_, movesIt)) Destroy(root);
    }
}

// ---- The end

void ReplayStage::Release() {
    // all trucks are built anew, so that they end exactly as in the last keyframe
    for (Group& group : groups_) group.stale |= group.truck >= 0;
    machineryStale_ = true;
    Seek(recording_.Duration());
    pieceHandlers_.clear();
    for (const auto& [piece, track] : pieceTracks_) track->live = nullptr;
    DestroyPlaybackDebris(false);

    props_.Release();
    for (TakenTruck& truck : trucks_) truck.Release();
    for (const auto& [body, before] : bodies_) {
        if (!body) continue;
        body->SetKinematic(before.kinematic);
        body->SetInterpolated(before.interpolated);
        if (!before.kinematic) body->SetVelocity({}), body->SetSpin({});
    }
    for (auto& [target, before] : suppressed_) {
        if (!target) continue;
        target->suppressStructuralDamage = before.suppressed;
        target->replayClock = -1;
        target->hits = std::move(before.hits);  // the save store needs the hits, and keyframes have none
    }
    for (const Ref<Behaviour>& behaviour : disabledBehaviours_)
        if (behaviour) behaviour->SetEnabled(true);
    for (const Ref<Collider>& trigger : disabledTriggers_)
        if (trigger) trigger->SetEnabled(true);
    for (const Ref<SceneObject>& debris : hiddenDebris_)
        if (debris) debris->SetActive(true);
}

}  // namespace game
