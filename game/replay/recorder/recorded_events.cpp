// What happens in an instant: hits, failures, tricks. And the keyframes, from which playback builds damage after a seek.
#include <algorithm>

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/tarp/tarp.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/util/trim.h"
#include "game/levels/objects/breaking/glass.h"
#include "game/levels/objects/effects/firework.h"
#include "game/levels/objects/moving/flipper.h"
#include "game/replay/recorder/replay_recorder.h"

using namespace engine;

namespace game {

using What = ReplayEventType;

static int StampsOf(const DamageTarget& target) { return target.ScrapePaint() ? target.ScrapePaint()->RecordedTotal() : 0; }

ReplayEvent& ReplayRecorder::AddEvent(What type, int target, int a, int b) {
    return recording->events.emplace_back(ReplayEvent{std::max(tick_, 0), type, target, a, b});
}

void ReplayRecorder::Unsubscribe() {
    handlers_.clear();
    for (TruckSource& truck : trucks_) truck.trickHandlers.clear();
}

// ---- Trucks

void ReplayRecorder::ListenToTruck(int truck) {
    const TruckRoot& car = *trucks_[truck].car;
    if (DamageController* damage = car.damageController.Get()) {
        handlers_.push_back(damage->onFailureApplied.Add(
            [this, truck](TruckFailureId id, int param) { AddEvent(What::Failure, truck, int(id), param); }));
        handlers_.push_back(
            damage->onWheelDetached.Add([this, truck](int corner) { AddEvent(What::WheelRemoved, truck, corner); }));
        handlers_.push_back(damage->onRepaired.Add([this, truck] { AddEvent(What::FailuresReset, truck); }));
    }
    if (auto* tarp = car.Get<Tarp>(Where::Below, Inactive::Include))
        handlers_.push_back(tarp->onDropped.Add([this, truck] { AddEvent(What::TarpDrop, truck); }));
}

void ReplayRecorder::ListenToTricks(int truck, TrickMachine* tricks) {
    std::vector<Subscription>& handlers = trucks_[truck].trickHandlers;
    handlers.clear();
    trucks_[truck].tricks = tricks;
    if (!tricks) return;
    handlers.push_back(tricks->onChangedPhase.Add([this, truck](TruckRoot&, Trick& trick, TrickPhase, TrickPhase to, bool) {
        if (to == TrickPhase::Activated && !trick.name.empty()) AddEvent(What::Trick, truck).text = TrickId(trick.name);
    }));
    const auto combo = [this, truck](int step, int worth = 0) { AddEvent(What::Combo, truck, step, worth); };
    handlers.push_back(
        tricks->onStuck.Add([combo](int multiplier, int score) { combo(ReplayComboStep::Cashed, multiplier * score); }));
    handlers.push_back(tricks->onCancel.Add([this, truck, combo] {
        const std::vector<int>& values = recording->trucks[truck].combo.values;
        combo(ReplayComboStep::Dropped, values.empty() ? 0 : values.back());
    }));
    handlers.push_back(tricks->overtime.Add([combo] { combo(ReplayComboStep::OvertimeBegan); }));
    handlers.push_back(tricks->endOvertime.Add([combo] { combo(ReplayComboStep::OvertimeEnded); }));
}

std::string ReplayRecorder::TrickId(std::string_view name) {
    std::string id(game::Trim(name));
    for (char& letter : id)
        letter = letter == ' ' ? '_' : letter >= 'A' && letter <= 'Z' ? char(letter - 'A' + 'a') : letter;
    return id;
}

// ---- Props

int ReplayRecorder::AddProp(const Component& prop) {
    recording->props.push_back({ScenePath(prop.GetTransform()), &prop.GetTransform()});
    return int(recording->props.size()) - 1;
}

void ReplayRecorder::AddProps(SceneObject& root) {
    for (auto* flipper : root.GetAll<ObstacleFlipperController>(Where::Below, Inactive::Include))
        flippers_.push_back({AddProp(*flipper), flipper});
    for (auto* glass : root.GetAll<GlassFractureOnCollision>(Where::Below, Inactive::Include))
        handlers_.push_back(glass->shattered.Add(
            [this, prop = AddProp(*glass)](Vec3 point) { AddEvent(What::GlassBreak, prop).point = point; }));
    for (auto* firework : root.GetAll<FireworkData>(Where::Below, Inactive::Include))
        handlers_.push_back(firework->fired.Add([this, prop = AddProp(*firework)] { AddEvent(What::Firework, prop); }));
}

void ReplayRecorder::SampleClock(FlipperSource& source, float now) {
    if (!source.flipper) return;
    const float offset = source.flipper->Clock() - now;
    if (source.clockOffset && std::abs(offset - *source.clockOffset) < ClockKeys::ClockTolerance) return;
    source.clockOffset = offset;
    AddEvent(What::PropClock, source.prop, RoundToInt(offset * 1000));
}

// ---- Meshes that dent

void ReplayRecorder::AddTarget(DamageTarget& target, int truck, std::string path) {
    const int ref = int(targets_.size());
    recording->damageRefs.push_back({truck, target.InstanceID(), std::move(path), &target});
    targets_.push_back({int(groups_.size()) - 1, StampsOf(target)});
    groups_.back().members.push_back(ref);

    ListenToTarget(ref);
}

void ReplayRecorder::ListenToTarget(int ref) {
    DamageTarget& target = *recording->damageRefs[ref].live;
    handlers_.push_back(target.onHitRecorded.Add([this, ref](const GameEntities::Hit& hit) {
        AddEvent(What::Hit, ref).hit = hit;
        groups_[targets_[ref].group].hits++;
        MarkDamaged(ref);
    }));
    handlers_.push_back(target.onPieceDetached.Add([this, ref](int seq, SceneObject& piece) {
        AddEvent(What::PieceBreak, ref, seq);
        MarkDamaged(ref);
        ReplayTrack& track = recording->tracks[AddTrack(piece.GetTransform(), "", -1, -1)];
        track.pieceRef = ref, track.pieceSeq = seq;
    }));
    handlers_.push_back(target.onRestored.Add([this, ref] { RecordRestored(ref); }));
}

void ReplayRecorder::RecordRestored(int ref) {
    AddEvent(What::Restore, ref);
    targets_[ref].scrapeTotal = StampsOf(*recording->damageRefs[ref].live);
    MarkDamaged(ref);
}

void ReplayRecorder::MarkDamaged(int ref) {
    groups_[targets_[ref].group].dirty = true;
    if (const int truck = recording->damageRefs[ref].truck; truck >= 0) trucks_[truck].damageDirty = true;
}

// Playback begins with a repair, so damage from before the start is recorded as a keyframe.
void ReplayRecorder::RecordEarlierDamage() {
    for (Group& group : groups_) {
        const bool needed = std::ranges::any_of(group.members, [&](int ref) {
            const ReplayDamageRef& member = recording->damageRefs[ref];
            return member.truck >= 0 || member.live->HasHits() || targets_[ref].scrapeTotal > 0;
        });
        if (needed) CaptureKeyframe(group);
    }
    for (int truck = 0; truck < int(trucks_.size()); truck++) {
        const TruckRoot& car = *trucks_[truck].car;
        if (car.damageController)
            for (const TruckFailure& failure : car.damageController->GetLatchedFailures())
                AddEvent(What::Failure, truck, int(failure.id), failure.param);
        if (const auto* tarp = car.Get<Tarp>(Where::Below, Inactive::Include); tarp && tarp->Fallen())
            AddEvent(What::TarpDrop, truck);
    }
}

void ReplayRecorder::SampleScrapes() {
    for (int ref = 0; ref < int(targets_.size()); ref++) {
        const DamageTarget* const target = recording->damageRefs[ref].live.Get();
        if (!target || !target->ScrapePaint()) continue;
        const int total = StampsOf(*target), fresh = total - std::exchange(targets_[ref].scrapeTotal, total);
        if (fresh <= 0) continue;
        if (Bytes stamps = target->ScrapePaint()->SerializeRecentStamps(fresh); !stamps.empty())
            AddEvent(What::Scrape, ref).blob = std::move(stamps);
    }
}

bool ReplayRecorder::GroupSettled(const Group& group) const {
    return std::ranges::all_of(group.members, [&](int ref) {
        const DamageTarget* const target = recording->damageRefs[ref].live.Get();
        return !target || target->DeformSettled();
    });
}

void ReplayRecorder::CaptureKeyframe(Group& group) {
    SampleScrapes();  // else stamps that the keyframe already holds would be played once more
    group.dirty = false;
    group.hits = 0;
    group.lastKeyframe = Elapsed();
    const auto keyframe = std::make_shared<ReplayKeyframe>();
    std::vector<DamageTarget*> targets;
    Bytes scrape;
    for (int ref : group.members) {
        DamageTarget* const target = recording->damageRefs[ref].live.Get();
        if (!target) continue;
        targets.push_back(target);
        DamageTarget::PanelSeqs seqs = target->HangingPanelSeqs();
        keyframe->refs.push_back(ref);
        keyframe->nextSeq.push_back(seqs.next);
        keyframe->hangingSeqs.push_back(std::move(seqs.panels));
        if (scrape.empty()) scrape = target->GetScrapeSaveData();
    }
    if (targets.empty()) return;
    keyframe->meshState = group.meshState = StateLayer::Of(DamageTarget::WriteMeshState(targets), group.meshState);
    if (!scrape.empty()) keyframe->scrape = group.scrape = StateLayer::Of(scrape, group.scrape);
    AddEvent(What::Keyframe, keyframe->refs.front()).keyframe = keyframe;
}

}  // namespace game
