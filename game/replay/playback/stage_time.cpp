// Showing the scene as it was at a time.
#include <algorithm>
#include <map>
#include <utility>

#include "engine/core/log.h"
#include "engine/physics/body.h"
#include "engine/render/particles.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/failures/effects/engine_fire.h"
#include "game/driving/failures/long_ago.h"
#include "game/driving/failures/truck_failure.h"
#include "game/replay/playback/replay_stage.h"
#include "game/replay/playback/truck_poser.h"

using namespace engine;

namespace game {

using enum ReplayEventType;

static constexpr float kInTheAir = 1;  // seconds for which broken-off parts are still shown flying

int ReplayStage::LastEventAt(float time) const { return recording_.FirstEventAtOrAfter(recording_.TickAt(time) + 1) - 1; }

ReplayStage::Group* ReplayStage::GroupOf(const ReplayEvent& event) {
    if (IsDamageEvent(event.type)) return &groups_[groupOfRef_[event.target]];
    return IsMachineryEvent(event.type) && recording_.HasTruck(event.target) ? &groups_[groupOfTruck_[event.target]]
                                                                             : nullptr;
}

// ---- Seeking

// Decides what a seek must build anew: only things to which something happened between the two times, since scrubbing seeks
// in every frame. Failures of trucks take longest. Going forwards they are added; going back, all trucks are repaired
// together, since nobody can tell whose the lost parts are.
void ReplayStage::MarkStale(int lastEvent) {
    const auto [from, to] = std::minmax(lastEvent, appliedEvent_);
    for (int i = from + 1; i <= to; i++) {
        const ReplayEvent& event = recording_.events[i];
        if (IsDamageEvent(event.type)) GroupOf(event)->stale = true;
        else if (lastEvent < appliedEvent_ && GroupOf(event)) machineryStale_ = true;
    }
}

// Failures between two events that must be applied to the trucks: none from before a repair, and only the worst stage of
// each. A tyre that is off need not go flat first.
std::vector<int> ReplayStage::MachineryEvents(int after, int last) {
    struct Due {
        std::map<std::pair<int, int>, std::vector<int>> failures;  // by kind and point; the worst first
        std::vector<int> others;
    };
    std::map<int, Due> trucks;
    for (int i = after + 1; i <= last; i++) {
        const ReplayEvent& event = recording_.events[i];
        if (!IsMachineryEvent(event.type) || !GroupOf(event)) continue;
        Due& due = trucks[event.target];
        if (event.type == FailuresReset) due = {};
        if (event.type != Failure) {
            due.others.push_back(i);
            continue;
        }
        std::vector<int>& worse = due.failures[{event.a, TruckFailureParam::Point(event.b)}];
        while (!worse.empty() && recording_.events[worse.back()].b <= event.b) worse.pop_back();
        worse.push_back(i);
    }
    std::vector<int> all;
    for (const auto& [truck, due] : trucks) {
        all.insert(all.end(), due.others.begin(), due.others.end());
        for (const auto& [what, events] : due.failures) all.insert(all.end(), events.begin(), events.end());
    }
    std::ranges::sort(all);
    return all;
}

void ReplayStage::Seek(float time) {
    EngineFire::EndFlares();
    const int last = LastEventAt(time);
    const std::span events = std::span(recording_.events).first(last + 1);
    MarkStale(last);
    const std::vector<int> machinery = MachineryEvents(machineryStale_ ? -1 : appliedEvent_, last);
    for (Group& group : groups_) group.keyframe = -1;
    for (int i = 0; i <= last; i++)
        if (events[i].type == Keyframe) GroupOf(events[i])->keyframe = i;

    for (const Group& group : groups_)
        if (group.stale) Straighten(group);
    if (machineryStale_) ResetMachinery();
    DestroyPlaybackDebris(std::exchange(machineryStale_, false));
    ApplyPoses(time);  // first the poses, so that parts break off in the right place
    props_.Seek(events);
    for (const Group& group : groups_)
        if (group.stale && group.keyframe >= 0) ApplyKeyframe(*events[group.keyframe].keyframe);

    for (int i = 0; i <= last; i++) {
        const LongAgo longAgo(time - recording_.tickTimes[events[i].tick] > kInTheAir);
        const Group* const group = IsDamageEvent(events[i].type) ? GroupOf(events[i]) : nullptr;
        if (group ? group->stale && i > group->keyframe : std::ranges::binary_search(machinery, i)) Apply(events[i], true);
    }
    for (Group& group : groups_) group.stale = false;
    appliedEvent_ = last;
    AfterTruckEvents();
    ShowInMotion(time);
}

void ReplayStage::ShowInMotion(float time) {
    constexpr float kBefore = 0.1f;  // seconds over which the speed of things is measured
    const float before = std::max(time - kBefore, 0.f);
    if (recording_.RoundAt(before) == recording_.RoundAt(time)) ApplyPoses(before);
    JumpParticles(kBefore, [&] { ApplyPoses(time); });
}

std::vector<DamageTarget*> ReplayStage::LiveTargets(std::span<const int> refs) const {
    std::vector<DamageTarget*> targets;
    for (int ref : refs) targets.push_back(recording_.damageRefs[ref].live.Get());
    return targets;
}

void ReplayStage::Straighten(const Group& group) {
    DamageTarget::Straighten(LiveTargets(group.refs));
    for (const auto& [piece, track] : pieceTracks_)
        if (std::ranges::count(group.refs, piece.first)) track->live = nullptr;
}

void ReplayStage::ResetMachinery() {
    for (const TakenTruck& truck : trucks_) truck.ResetMachinery();
}

void ReplayStage::ApplyKeyframe(const ReplayKeyframe& keyframe) const {
    const std::vector<DamageTarget*> targets = LiveTargets(keyframe.refs);
    if (!keyframe.meshState || std::ranges::none_of(targets, std::identity())) return;
    const std::optional<Bytes> meshState = keyframe.meshState->State();
    const std::optional<Bytes> scrape = keyframe.scrape ? keyframe.scrape->State() : std::nullopt;
    if (!meshState || !DamageTarget::ReadMeshState(*meshState, scrape.value_or(Bytes()), targets))
        return Log::Warning("[Replay] Damage keyframe did not apply to " + (targets[0] ? targets[0]->Name() : ""));
    for (std::size_t i = 0; i < targets.size(); i++)
        if (targets[i]) targets[i]->SeedReplayPanelSeqs({keyframe.hangingSeqs[i], keyframe.nextSeq[i]});
}

// ---- Advancing

void ReplayStage::Advance(float time) {
    bool machinery = false;
    for (const int last = LastEventAt(time); appliedEvent_ < last;) {
        const ReplayEvent& event = recording_.events[++appliedEvent_];
        Apply(event, false);
        machinery |= IsMachineryEvent(event.type);
    }
    if (machinery) AfterTruckEvents();
    ApplyPoses(time);
}

void ReplayStage::Apply(const ReplayEvent& event, bool seeking) {
    if (IsDamageEvent(event.type)) return ApplyDamage(event, seeking);
    if (IsPropEvent(event.type)) return props_.Apply(event);
    for (const TakenTruck& truck : trucks_)
        if (truck.Index() == event.target) truck.Apply(event);
}

void ReplayStage::ApplyDamage(const ReplayEvent& event, bool seeking) const {
    DamageTarget* const target = recording_.damageRefs[event.target].live.Get();
    if (!target) return;
    switch (event.type) {
        case ReplayEventType::Hit:
            target->replayClock = recording_.tickTimes[event.tick];
            target->DeformMesh(event.hit, {.bypassAnimation = seeking});
            break;
        case PieceBreak: target->BreakPieceRemote(event.a); break;
        case Scrape: target->LoadScrapeSaveData(event.blob); break;
        case Restore: target->RestoreTarget(); break;
        default: break;  // keyframes are only used for seeking
    }
}

void ReplayStage::AfterTruckEvents() {
    HoldTracked();
    for (const TakenTruck& truck : trucks_) truck.RestWheels();
}

void ReplayStage::ApplyPoses(float time) {
    for (const auto& [piece, track] : pieceTracks_)
        if (Body* body = track->live ? track->live->Get<Body>() : nullptr) Hold(*body);
    for (const ReplayTrack& track : recording_.tracks) PoseTrack(recording_, track, time);
    props_.Pose(time);
    for (TakenTruck& truck : trucks_) truck.Show(time);
}

}  // namespace game
