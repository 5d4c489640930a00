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
#include "game/driving/vehicle/car_controller.h"

using namespace engine;

namespace game {

ReplayStage::ReplayStage(ReplayRecording& recording, const RootSet& rootsAtStart)
    : _recording(recording), _props(recording) {
    BuildGroups();
    for (int i = 0; recording.HasTruck(i); i++)
        if (recording.Trucks[i].Live) TakeTruck(i);
    for (ReplayTrack& track : recording.Tracks) TakeTrack(track);
    for (int i = 0; i < int(recording.DamageRefs.size()); i++) TakeTarget(i);
    HoldTracked();
    for (Collider* collider : Find::All<Collider>()) {
        if (!collider->Trigger() || !collider->Enabled()) continue;
        collider->SetEnabled(false);
        _disabledTriggers.push_back(collider);
    }
    // First the repair: it takes back what failures have strewn about, and that must not be hidden.
    for (const Group& group : _groups)
        if (group.truck >= 0) Repair(group);
    HideDebris(rootsAtStart);
    _rootsAtBegin = LoadedRootSet();
}

void ReplayStage::BuildGroups() {
    for (int truck = 0; _recording.HasTruck(truck); truck++) {
        _groupOfTruck.push_back(int(_groups.size()));
        _groups.push_back({.truck = truck, .stale = true});
    }
    for (const ReplayDamageRef& ref : _recording.DamageRefs) {
        if (ref.Truck < 0) _groups.push_back({.truck = -1});
        const int group = ref.Truck < 0 ? int(_groups.size()) - 1 : _groupOfTruck[ref.Truck];
        _groups[group].refs.push_back(int(_groupOfRef.size()));
        _groupOfRef.push_back(group);
    }
    for (const ReplayEvent& event : _recording.Events)
        if (Group* group = GroupOf(event)) group->stale = true;
}

void ReplayStage::TakeTruck(int index) {
    const CarController& car = *_recording.Trucks[index].Live;
    _trucks.emplace_back(_recording, index);
    _protectedRoots.insert(&car.GetTransform().Root().GetObject());
    for (DamageTarget* target : car.GetAll<DamageTarget>(Where::Below, Inactive::Include)) Suppress(*target);
    for (Body* body : car.GetAll<Body>(Where::Below, Inactive::Include)) Hold(*body);
}

void ReplayStage::TakeTrack(ReplayTrack& track) {
    if (track.PieceRef >= 0) {
        track.Live = nullptr;  // until playback tears it off again
        _pieceTracks[{track.PieceRef, track.PieceSeq}] = &track;
    }
    if (!track.Live) return;
    _protectedRoots.insert(&track.Live->Root().GetObject());
    _protectedRoots.insert(&track.Live->GetObject());  // a wheel becomes a root when it comes off
    if (track.Truck >= 0) return;
    SwitchOff(track.Live->Get<Animator>());
    SwitchOff(track.Live->Get<Animation>());
}

void ReplayStage::TakeTarget(int ref) {
    DamageTarget* const target = _recording.DamageRefs[ref].Live.Get();
    if (!target) return;
    Suppress(*target);
    _pieceHandlers.push_back(target->OnPieceDetached.Add([this, ref](int seq, SceneObject& piece) {
        if (const auto track = _pieceTracks.find({ref, seq}); track != _pieceTracks.end())
            track->second->Live = &piece.GetTransform();
    }));
}

void ReplayStage::Suppress(DamageTarget& target) {
    if (!_suppressed.contains(&target)) _suppressed[&target] = {target.suppressStructuralDamage, target.hits};
    target.suppressStructuralDamage = true;
}

void ReplayStage::Hold(Body& body) {
    _bodies.try_emplace(&body, BodyState{body.Kinematic(), body.Interpolated()});
    if (!body.Kinematic()) body.SetKinematic(true);
    if (body.Interpolated()) body.SetInterpolated(false);
}

void ReplayStage::HoldTracked() {
    for (const ReplayTrack& track : _recording.Tracks)
        if (Body* body = track.Live ? track.Live->Get<Body>() : nullptr) Hold(*body);
}

void ReplayStage::SwitchOff(Behaviour* behaviour) {
    if (!behaviour || !behaviour->Enabled()) return;
    behaviour->SetEnabled(false);
    _disabledBehaviours.push_back(behaviour);
}

// ---- What lies about

bool ReplayStage::IsDebrisRoot(const SceneObject& root) const {
    return root.ActiveSelf() && !_protectedRoots.contains(const_cast<SceneObject*>(&root)) &&
           (root.Get<Body>(Where::Below) || root.Get<Wreckage>()) && !root.Get<Camera>(Where::Below, Inactive::Include) &&
           !root.Get<CarController>(Where::Below, Inactive::Include);
}

void ReplayStage::HideDebris(const RootSet& rootsAtStart) {
    for (SceneObject* root : LoadedRoots()) {
        if (rootsAtStart.contains(root) || !IsDebrisRoot(*root)) continue;
        root->SetActive(false);
        _hiddenDebris.push_back(root);
    }
}

// Torn pieces that no track moves; with allKinds also what failures have left, which only a repaired truck can spare.
void ReplayStage::DestroyPlaybackDebris(bool allKinds) const {
    for (SceneObject* root : LoadedRoots()) {
        if (_rootsAtBegin.contains(root) || !IsDebrisRoot(*root) || !(allKinds || root->Get<DamagePiece>())) continue;
        const auto movesIt = [&](const auto& piece) { return piece.second->Live.Get() == &root->GetTransform(); };
        if (std::ranges::none_of(_pieceTracks, movesIt)) Destroy(root);
    }
}

// ---- The end

void ReplayStage::Release() {
    for (Group& group : _groups) group.stale |= group.truck >= 0;  // exactly as the last keyframe has them
    Seek(_recording.Duration());
    _pieceHandlers.clear();
    for (const auto& [piece, track] : _pieceTracks) track->Live = nullptr;
    DestroyPlaybackDebris(false);

    _props.Release();
    for (TakenTruck& truck : _trucks) truck.Release();
    for (const auto& [body, before] : _bodies) {
        if (!body) continue;
        body->SetKinematic(before.kinematic);
        body->SetInterpolated(before.interpolated);
        if (!before.kinematic) body->SetVelocity({}), body->SetSpin({});
    }
    for (auto& [target, before] : _suppressed) {
        if (!target) continue;
        target->suppressStructuralDamage = before.suppressed;
        target->ReplayClock = -1;
        target->hits = std::move(before.hits);  // keyframes hold none, and the save store wants them
    }
    for (const Ref<Behaviour>& behaviour : _disabledBehaviours)
        if (behaviour) behaviour->SetEnabled(true);
    for (const Ref<Collider>& trigger : _disabledTriggers)
        if (trigger) trigger->SetEnabled(true);
    for (const Ref<SceneObject>& debris : _hiddenDebris)
        if (debris) debris->SetActive(true);
}

}  // namespace game
