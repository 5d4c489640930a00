// Showing the scene as it was at a time.
#include <algorithm>

#include "engine/core/log.h"
#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_target.h"
#include "game/replay/playback/replay_stage.h"
#include "game/replay/playback/truck_poser.h"

using namespace engine;

namespace game {

using enum ReplayEventType;

int ReplayStage::LastEventAt(float time) const { return _recording.FirstEventAtOrAfter(_recording.TickAt(time) + 1) - 1; }

ReplayStage::Group* ReplayStage::GroupOf(const ReplayEvent& event) {
    if (IsDamageEvent(event.Type)) return &_groups[_groupOfRef[event.Target]];
    return IsMachineryEvent(event.Type) && _recording.HasTruck(event.Target) ? &_groups[_groupOfTruck[event.Target]]
                                                                             : nullptr;
}

// ---- Seeking

// Scrubbing seeks in every frame, so only that is built anew to which something happened between here and there.
void ReplayStage::MarkStale(int lastEvent) {
    const auto [from, to] = std::minmax(lastEvent, _appliedEvent);
    for (int i = from + 1; i <= to; i++)
        if (Group* group = GroupOf(_recording.Events[i])) group->stale = true;
    // Trucks go together: of what lies about, nobody can tell whose it is.
    if (std::ranges::any_of(_groupOfTruck, [&](int group) { return _groups[group].stale; }))
        for (int group : _groupOfTruck) _groups[group].stale = true;
}

void ReplayStage::Seek(float time) {
    const int last = LastEventAt(time);
    const std::span events = std::span(_recording.Events).first(last + 1);
    MarkStale(last);

    std::vector<int> lastReset(_recording.Trucks.size(), -1);
    for (Group& group : _groups) group.keyframe = -1;
    for (int i = 0; i <= last; i++) {
        if (events[i].Type == Keyframe) GroupOf(events[i])->keyframe = i;
        if (events[i].Type == FailuresReset && GroupOf(events[i])) lastReset[events[i].Target] = i;
    }

    for (const Group& group : _groups)
        if (group.stale) Repair(group);
    DestroyPlaybackDebris(!_groupOfTruck.empty() && _groups[_groupOfTruck[0]].stale);
    ApplyPoses(time);  // what breaks off now does so where it belongs
    _props.Seek(events);
    for (const Group& group : _groups)
        if (group.stale && group.keyframe >= 0) ApplyKeyframe(*events[group.keyframe].Keyframe);

    for (int i = 0; i <= last; i++) {
        const Group* const group = GroupOf(events[i]);
        if (!group || !group->stale) continue;
        if (i > (IsDamageEvent(events[i].Type) ? group->keyframe : lastReset[events[i].Target])) Apply(events[i], true);
    }
    for (Group& group : _groups) group.stale = false;
    _appliedEvent = last;
    AfterTruckEvents();
    ApplyPoses(time);
}

std::vector<DamageTarget*> ReplayStage::LiveTargets(std::span<const int> refs) const {
    std::vector<DamageTarget*> targets;
    for (int ref : refs) targets.push_back(_recording.DamageRefs[ref].Live.Get());
    return targets;
}

void ReplayStage::Repair(const Group& group) {
    DamageTarget::Repair(nullptr, LiveTargets(group.refs));
    for (const auto& [piece, track] : _pieceTracks)
        if (std::ranges::count(group.refs, piece.first)) track->Live = nullptr;
}

void ReplayStage::ApplyKeyframe(const ReplayKeyframe& keyframe) const {
    const std::vector<DamageTarget*> targets = LiveTargets(keyframe.Refs);
    if (keyframe.MeshState.empty() || std::ranges::none_of(targets, std::identity())) return;
    GameEntities::DamageInfo damage;
    damage.meshState = keyframe.MeshState;
    damage.scrapeStamps = keyframe.Scrape;
    if (!DamageTarget::TryApplyMeshState(damage, targets))
        return Log::Warning("[Replay] Damage keyframe did not apply to " + (targets[0] ? targets[0]->Name() : ""));
    for (std::size_t i = 0; i < targets.size(); i++)
        if (targets[i]) targets[i]->SeedReplayPanelSeqs({keyframe.HangingSeqs[i], keyframe.NextSeq[i]});
}

// ---- Going on

void ReplayStage::Advance(float time) {
    bool machinery = false;
    for (const int last = LastEventAt(time); _appliedEvent < last;) {
        const ReplayEvent& event = _recording.Events[++_appliedEvent];
        Apply(event, false);
        machinery |= IsMachineryEvent(event.Type);
    }
    if (machinery) AfterTruckEvents();
    ApplyPoses(time);
}

void ReplayStage::Apply(const ReplayEvent& event, bool seeking) {
    if (IsDamageEvent(event.Type)) return ApplyDamage(event, seeking);
    if (IsPropEvent(event.Type)) return _props.Apply(event);
    for (const TakenTruck& truck : _trucks)
        if (truck.Index() == event.Target) truck.Apply(event);
}

void ReplayStage::ApplyDamage(const ReplayEvent& event, bool seeking) const {
    DamageTarget* const target = _recording.DamageRefs[event.Target].Live.Get();
    if (!target) return;
    switch (event.Type) {
        case ReplayEventType::Hit:
            target->ReplayClock = _recording.TickTimes[event.Tick];
            target->DeformMesh(event.Hit, {.bypassAnimation = seeking});
            break;
        case PieceBreak: target->BreakPieceRemote(event.A); break;
        case Scrape: target->LoadScrapeSaveData(event.Blob); break;
        case Restore: target->RestoreTarget(); break;
        default: break;  // keyframes are for seeking
    }
}

void ReplayStage::AfterTruckEvents() {
    HoldTracked();
    for (const TakenTruck& truck : _trucks) truck.RestWheels();
}

void ReplayStage::ApplyPoses(float time) {
    for (const auto& [piece, track] : _pieceTracks)
        if (Body* body = track->Live ? track->Live->Get<Body>() : nullptr) Hold(*body);
    for (const ReplayTrack& track : _recording.Tracks) PoseTrack(_recording, track, time);
    _props.Pose(time);
    for (TakenTruck& truck : _trucks) truck.Show(time);
}

}  // namespace game
