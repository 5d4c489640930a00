// What happens in an instant: hits, failures, tricks. And the keyframes, from which playback builds damage after a seek.
#include <algorithm>

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/tarp/tarp.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/util/trim.h"
#include "game/levels/objects/breaking/glass.h"
#include "game/levels/objects/effects/firework.h"
#include "game/levels/objects/moving/flipper.h"
#include "game/replay/recorder/replay_recorder.h"

using namespace engine;

namespace game {

using What = ReplayEventType;
using VYRGames::RuntimeEditor::FireworkData;

static int StampsOf(const DamageTarget& target) { return target.ScrapePaint() ? target.ScrapePaint()->RecordedTotal() : 0; }

ReplayEvent& ReplayRecorder::AddEvent(What type, int target, int a, int b) {
    return Recording->Events.emplace_back(ReplayEvent{std::max(_tick, 0), type, target, a, b});
}

void ReplayRecorder::Unsubscribe() {
    _handlers.clear();
    for (TruckSource& truck : _trucks) truck.TrickHandlers.clear();
}

// ---- Trucks

void ReplayRecorder::ListenToTruck(int truck) {
    const CarController& car = *_trucks[truck].Car;
    if (DamageController* damage = car.damageController.Get()) {
        _handlers.push_back(damage->OnFailureApplied.Add(
            [this, truck](TruckFailureId id, int param) { AddEvent(What::Failure, truck, int(id), param); }));
        _handlers.push_back(
            damage->OnWheelDetached.Add([this, truck](int corner) { AddEvent(What::WheelRemoved, truck, corner); }));
        _handlers.push_back(damage->OnRepaired.Add([this, truck] { AddEvent(What::FailuresReset, truck); }));
    }
    if (auto* tarp = car.Get<Tarp>(Where::Below, Inactive::Include))
        _handlers.push_back(tarp->OnDropped.Add([this, truck] { AddEvent(What::TarpDrop, truck); }));
}

void ReplayRecorder::ListenToTricks(int truck, TrickMachine* tricks) {
    std::vector<Subscription>& handlers = _trucks[truck].TrickHandlers;
    handlers.clear();
    _trucks[truck].Tricks = tricks;
    if (!tricks) return;
    handlers.push_back(
        tricks->OnChangedPhase.Add([this, truck](CarController&, Trick& trick, TrickPhase, TrickPhase to, bool) {
            if (to == TrickPhase::Activated && !trick.Name.empty()) AddEvent(What::Trick, truck).Text = TrickId(trick.Name);
        }));
    const auto combo = [this, truck](int step, int worth = 0) { AddEvent(What::Combo, truck, step, worth); };
    handlers.push_back(
        tricks->OnStuck.Add([combo](int multiplier, int score) { combo(ReplayComboStep::Cashed, multiplier * score); }));
    handlers.push_back(tricks->OnCancel.Add([this, truck, combo] {
        const std::vector<int>& values = Recording->Trucks[truck].Combo.Values;
        combo(ReplayComboStep::Dropped, values.empty() ? 0 : values.back());
    }));
    handlers.push_back(tricks->Overtime.Add([combo] { combo(ReplayComboStep::OvertimeBegan); }));
    handlers.push_back(tricks->EndOvertime.Add([combo] { combo(ReplayComboStep::OvertimeEnded); }));
}

std::string ReplayRecorder::TrickId(std::string_view name) {
    std::string id(VYRFramework::Trim(name));
    for (char& letter : id)
        letter = letter == ' ' ? '_' : letter >= 'A' && letter <= 'Z' ? char(letter - 'A' + 'a') : letter;
    return id;
}

// ---- Props

int ReplayRecorder::AddProp(const Component& prop) {
    Recording->Props.push_back({ScenePath(prop.GetTransform()), &prop.GetTransform()});
    return int(Recording->Props.size()) - 1;
}

void ReplayRecorder::AddProps(SceneObject& root) {
    for (auto* flipper : root.GetAll<ObstacleFlipperController>(Where::Below, Inactive::Include))
        _flippers.push_back({AddProp(*flipper), flipper});
    for (auto* glass : root.GetAll<GlassFractureOnCollision>(Where::Below, Inactive::Include))
        _handlers.push_back(glass->Shattered.Add(
            [this, prop = AddProp(*glass)](Vec3 point) { AddEvent(What::GlassBreak, prop).Point = point; }));
    for (auto* firework : root.GetAll<FireworkData>(Where::Below, Inactive::Include))
        _handlers.push_back(firework->Fired.Add([this, prop = AddProp(*firework)] { AddEvent(What::Firework, prop); }));
}

void ReplayRecorder::SampleClock(FlipperSource& source, float now) {
    if (!source.Flipper) return;
    const float offset = source.Flipper->Clock() - now;
    if (source.ClockOffset && std::abs(offset - *source.ClockOffset) < ClockKeys::ClockTolerance) return;
    source.ClockOffset = offset;
    AddEvent(What::PropClock, source.Prop, RoundToInt(offset * 1000));
}

// ---- Meshes that dent

void ReplayRecorder::AddTarget(DamageTarget& target, int truck, std::string path) {
    const int ref = int(_targets.size());
    Recording->DamageRefs.push_back({truck, target.InstanceID(), std::move(path), &target});
    _targets.push_back({int(_groups.size()) - 1, StampsOf(target)});
    _groups.back().Members.push_back(ref);

    _handlers.push_back(target.OnHitRecorded.Add([this, ref](const GameEntities::Hit& hit) {
        AddEvent(What::Hit, ref).Hit = hit;
        MarkDamaged(ref);
    }));
    _handlers.push_back(target.OnPieceDetached.Add([this, ref](int seq, SceneObject& piece) {
        AddEvent(What::PieceBreak, ref, seq);
        MarkDamaged(ref);
        ReplayTrack& track = Recording->Tracks[AddTrack(piece.GetTransform(), "", -1, -1)];
        track.PieceRef = ref, track.PieceSeq = seq;
    }));
    _handlers.push_back(target.OnRestored.Add([this, ref, &target] {
        AddEvent(What::Restore, ref);
        _targets[ref].ScrapeTotal = StampsOf(target);
        MarkDamaged(ref);
    }));
}

void ReplayRecorder::MarkDamaged(int ref) {
    _groups[_targets[ref].Group].Dirty = true;
    if (const int truck = Recording->DamageRefs[ref].Truck; truck >= 0) _trucks[truck].DamageDirty = true;
}

// Playback begins with a repair. What was broken before the start must be broken again after that.
void ReplayRecorder::RecordEarlierDamage() {
    for (Group& group : _groups) {
        const bool needed = std::ranges::any_of(group.Members, [&](int ref) {
            const ReplayDamageRef& member = Recording->DamageRefs[ref];
            return member.Truck >= 0 || member.Live->HasHits() || _targets[ref].ScrapeTotal > 0;
        });
        if (needed) CaptureKeyframe(group);
    }
    for (int truck = 0; truck < int(_trucks.size()); truck++) {
        const CarController& car = *_trucks[truck].Car;
        if (car.damageController)
            for (const TruckFailure& failure : car.damageController->GetLatchedFailures())
                AddEvent(What::Failure, truck, int(failure.id), failure.param);
        if (const auto* tarp = car.Get<Tarp>(Where::Below, Inactive::Include); tarp && tarp->Fallen())
            AddEvent(What::TarpDrop, truck);
    }
}

void ReplayRecorder::SampleScrapes() {
    for (int ref = 0; ref < int(_targets.size()); ref++) {
        const DamageTarget* const target = Recording->DamageRefs[ref].Live.Get();
        if (!target || !target->ScrapePaint()) continue;
        const int total = StampsOf(*target), fresh = total - std::exchange(_targets[ref].ScrapeTotal, total);
        if (fresh <= 0) continue;
        if (Bytes stamps = target->ScrapePaint()->SerializeRecentStamps(fresh); !stamps.empty())
            AddEvent(What::Scrape, ref).Blob = std::move(stamps);
    }
}

bool ReplayRecorder::GroupSettled(const Group& group) const {
    return std::ranges::all_of(group.Members, [&](int ref) {
        const DamageTarget* const target = Recording->DamageRefs[ref].Live.Get();
        return !target || target->DeformSettled();
    });
}

void ReplayRecorder::CaptureKeyframe(Group& group) {
    SampleScrapes();  // or stamps that the keyframe holds would come once more after it
    group.Dirty = false;
    group.LastKeyframe = Elapsed();
    const auto keyframe = std::make_shared<ReplayKeyframe>();
    std::vector<DamageTarget*> targets;
    for (int ref : group.Members) {
        DamageTarget* const target = Recording->DamageRefs[ref].Live.Get();
        if (!target) continue;
        targets.push_back(target);
        DamageTarget::PanelSeqs seqs = target->HangingPanelSeqs();
        keyframe->Refs.push_back(ref);
        keyframe->NextSeq.push_back(seqs.next);
        keyframe->HangingSeqs.push_back(std::move(seqs.panels));
        if (keyframe->Scrape.empty()) keyframe->Scrape = target->GetScrapeSaveData();
    }
    if (targets.empty()) return;
    keyframe->MeshState = DamageTarget::SerializeMeshState(targets);
    AddEvent(What::Keyframe, keyframe->Refs.front()).Keyframe = keyframe;
}

}  // namespace game
