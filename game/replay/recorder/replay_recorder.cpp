#include "game/replay/recorder/replay_recorder.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/render/camera.h"
#include "engine/scene/animation.h"
#include "engine/scene/scene_object.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/factory/truck_spawn_payload.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/levels/objects/moving/rotate_object.h"
#include "game/replay/playback/truck_poser.h"
#include "game/replay/recorder/trimming.h"
#include "game/replay/recording/highlights.h"

using namespace engine;

namespace game {

static constexpr std::size_t kRoomTicks = 4096, kRoomEvents = 2048;  // room for nearly three minutes

// The time of the last physics step, wherever in the frame this is called.
static double StepTime() {
    return Time::InPhysicsStep() ? Time::Now() : Time::Now() - Time::StepFraction() * Time::FixedStep();
}

// ---- What is recorded

ReplayRecorder::ReplayRecorder(std::span<TruckRoot* const> cars, const TruckRoot* player, ReplayMeta meta, bool timed)
    : timed_(timed), startTime_(StepTime()) {
    recording->meta = std::move(meta);
    recording->tickTimes.reserve(kRoomTicks);
    recording->events.reserve(kRoomEvents);
    RootSet truckRoots;
    for (TruckRoot* car : cars) {
        if (!car || !car->isInit || car->isUIPreview) continue;
        truckRoots.insert(&car->GetTransform().Root().GetObject());
        AddTruck(*car, car == player);
    }
    // wheels that have come off are roots of their own
    for (const Ref<Transform>& part : sampled_) truckRoots.insert(&part->Root().GetObject());
    racers_.reserve(trucks_.size());
    AddLevel(truckRoots);
    recording->level = ReplayLevelManifest::Capture();
    recording->liveLevel = true;
    rootsAtStart = LoadedRootSet();
    Sample();
    RecordEarlierDamage();
}

void ReplayRecorder::AddTruck(TruckRoot& car, bool isPlayer) {
    const int index = int(trucks_.size());
    Transform& root = car.GetTransform();
    ReplayTruck& data = recording->trucks.emplace_back();
    data.name = TruckName(car);
    data.isPlayer = isPlayer;
    data.playerName = isPlayer ? recording->meta.playerName : data.name;
    data.payload = BuildPayload(car);
    data.live = &car;
    ReplayTruck::ForEachList([](auto& list) { list.reserve(kRoomTicks); }, data);
    for (auto channel : ReplayTruck::kChannels)
        (data.*channel).ticks.reserve(kRoomTicks), (data.*channel).values.reserve(kRoomTicks);

    data.rootTrack = AddTrack(root, "", index, -1);
    for (const Body* body : car.GetAll<Body>(Where::Below, Inactive::Include))
        if (Transform& part = body->GetTransform(); &part != &root)
            AddTrack(part, RelativePath(&root, part), index, data.rootTrack);
    for (const Ref<Wheel>& wheel : car.allWheels) {
        if (!wheel || TrackOf(&wheel->GetTransform()) >= 0) continue;
        const Transform* above = wheel->GetTransform().Parent();
        while (above && TrackOf(above) < 0) above = above->Parent();
        AddTrack(wheel->GetTransform(), RelativePath(&root, wheel->GetTransform()), index,
                 above ? TrackOf(above) : data.rootTrack);
    }

    trucks_.push_back({&car, CornerWheels(car), car.respawnTime});
    ListenToTruck(index);
    groups_.emplace_back();
    for (DamageTarget* target : car.GetAll<DamageTarget>(Where::Below, Inactive::Include))
        AddTarget(*target, index, RelativePath(&root, target->GetTransform()));
}

void ReplayRecorder::AddLevel(const RootSet& truckRoots) {
    // Trucks that are parked in an arena are chosen anew for each run, and never move, so they aren't recorded. Only trucks
    // on a stand in a player's level may be pushed off it.
    const auto isLevel = [](const Component& part) {
        const auto* const truck = part.Get<TruckRoot>(Where::Above, Inactive::Include);
        return !truck || (truck->isUIPreview && truck->isInit);
    };
    for (SceneObject* root : LoadedRoots()) {
        if (truckRoots.contains(root)) continue;
        std::unordered_set<const Transform*> taken;
        const auto track = [&](const auto& movers) {
            for (const Component* mover : movers)
                if (isLevel(*mover) && !mover->Get<Camera>(Where::Above, Inactive::Include) &&
                    taken.insert(&mover->GetTransform()).second)
                    AddTrack(mover->GetTransform(), ScenePath(mover->GetTransform()), -1, -1);
        };
        track(root->GetAll<Body>(Where::Below, Inactive::Include));
        track(root->GetAll<RotateObject>(Where::Below, Inactive::Include));
        if (IsLevelScene(root->InScene())) {  // only in the level, since menus are animated, too
            track(root->GetAll<Animator>(Where::Below, Inactive::Include));
            track(root->GetAll<Animation>(Where::Below, Inactive::Include));
        }
        for (DamageTarget* target : root->GetAll<DamageTarget>(Where::Below, Inactive::Include)) {
            if (!isLevel(*target)) continue;
            groups_.emplace_back();
            AddTarget(*target, -1, ScenePath(target->GetTransform()));
        }
        AddProps(*root);
    }
}

int ReplayRecorder::AddTrack(Transform& thing, std::string path, int truck, int reference) {
    ReplayTrack& track = recording->tracks.emplace_back();
    track.path = std::move(path);
    track.truck = truck;
    track.reference = reference;
    track.live = &thing;
    const std::size_t room = truck >= 0 ? kRoomTicks : 64;  // most parts of a level never move, so they need little room
    track.ticks.reserve(room), track.positions.reserve(room), track.rotations.reserve(room);
    sampled_.push_back(&thing);
    return int(sampled_.size()) - 1;
}

int ReplayRecorder::TrackOf(const Transform* thing) const {
    const auto found = std::ranges::find(sampled_, thing, &Ref<Transform>::Get);
    return found == sampled_.end() ? -1 : int(found - sampled_.begin());
}

std::string ReplayRecorder::TruckName(const TruckRoot& car) {
    return car.truckInfo ? car.truckInfo->displayName : car.Name();
}

std::optional<Bytes> ReplayRecorder::BuildPayload(const TruckRoot& car) try {
    if (!car.truckInfo) return {};
    return SerializeSpawnPayload(PayloadOf(car));
} catch (const std::exception&) {
    Log::Exception(std::current_exception());
    return {};
}

// ---- Ticks

float ReplayRecorder::Elapsed() const { return float(StepTime() - startTime_); }

void ReplayRecorder::Sample() {
    const double exact = StepTime() - startTime_;
    if (finished_ || (tick_ >= 0 && exact < nextSample_ - SampleTolerance)) return;
    const auto now = float(exact);
    tick_++;
    nextSample_ = std::max(nextSample_, exact) + SampleInterval;
    recording->tickTimes.push_back(now);

    for (int truck = 0; truck < int(trucks_.size()); truck++)
        if (trucks_[truck].clone.IsDestroyed()) EndRetarget(truck);
    SampleTracks();
    for (int truck = 0; truck < int(trucks_.size()); truck++)
        if (trucks_[truck].car) SampleTruck(truck, now);
    SamplePositions();
    if (clock_) clockKeys_.Record(*recording, clock_());
    for (FlipperSource& flipper : flippers_) SampleClock(flipper, now);
    if (now - lastScrapeSample_ >= ScrapeInterval) lastScrapeSample_ = now, SampleScrapes();
    // Takes one keyframe in each tick at most. Otherwise a row of crushed cars would stall the frame.
    const auto due = std::ranges::find_if(
        groups_, [&](const Group& group) { return group.dirty && KeyframeDue(group, now) && GroupSettled(group); });
    if (due != groups_.end()) CaptureKeyframe(*due);
    if (now - recording->tickTimes.front() > MaxDuration + TrimSlack) Trim(now - MaxDuration);
}

bool ReplayRecorder::KeyframeDue(const Group& group, float now) const {
    constexpr int kBusy = 16;  // so many hits take a seek as long as a keyframe does
    return now - group.lastKeyframe >= (group.hits < kBusy ? KeyframeInterval : BusyKeyframeInterval);
}

void ReplayRecorder::SampleTracks() {
    for (std::size_t i = 0; i < sampled_.size(); i++) {
        const Transform* const thing = sampled_[i].Get();
        if (!thing) continue;
        ReplayTrack& track = recording->tracks[i];
        Vec3 position = thing->Position();
        Quat rotation = thing->Rotation();
        if (const Transform* frame = track.reference >= 0 ? sampled_[track.reference].Get() : nullptr) {
            const Quat back = Inverse(frame->Rotation());
            position = back * (position - frame->Position());
            rotation = back * rotation;
        }
        track.Record(tick_, position, rotation);
    }
}

void ReplayRecorder::Trim(float before) { tick_ -= TrimTo(*recording, before); }

// ---- Values from the game mode

void ReplayRecorder::SetClock(std::function<float()> seconds, bool countdown) {
    clock_ = std::move(seconds);
    clockKeys_ = {countdown};
}

void ReplayRecorder::SetFinishTime(const TruckRoot& car, float seconds) {
    for (ReplayTruck& truck : recording->trucks)
        if (truck.live.Get() == &car && seconds > 0) truck.finishTime = seconds;
}

void ReplayRecorder::RetargetTruck(const TruckRoot& car, TruckRoot* copy) {
    const auto source = std::ranges::find(trucks_, &car, [](const TruckSource& truck) { return truck.car.Get(); });
    if (finished_ || !copy || source == trucks_.end()) return;
    source->clone = copy;
    for (std::size_t i = 0; i < sampled_.size(); i++) {
        const ReplayTrack& track = recording->tracks[i];
        if (track.truck != source - trucks_.begin()) continue;
        if (Transform* same = ResolveRelative(copy->GetTransform(), track.path)) sampled_[i] = same;
    }
}

void ReplayRecorder::EndRetarget(int truck) {
    trucks_[truck].clone = nullptr;
    for (std::size_t i = 0; i < sampled_.size(); i++)
        if (recording->tracks[i].truck == truck) sampled_[i] = recording->tracks[i].live;
}

TruckRoot* ReplayRecorder::PlayersTruck() const {
    const int truck = recording->PlayerTruck();
    return truck < 0 ? nullptr : trucks_[truck].car.Get();
}

void ReplayRecorder::ReplacePlayersTruck(TruckRoot& fresh) {
    const int truck = recording->PlayerTruck();
    if (finished_ || truck < 0) return;
    Transform& root = fresh.GetTransform();
    recording->trucks[truck].live = &fresh;
    TruckSource& source = trucks_[truck];
    source.car = &fresh, source.wheels = CornerWheels(fresh);
    source.tricks = nullptr;  // a new one may have the old one's address, and would seem to be the same
    source.damageDirty = true;
    ListenToTruck(truck);
    for (std::size_t i = 0; i < sampled_.size(); i++)
        if (ReplayTrack& track = recording->tracks[i]; track.truck == truck)
            sampled_[i] = track.live = ResolveRelative(root, track.path);

    AddEvent(ReplayEventType::FailuresReset, truck);
    for (int ref = 0; ref < int(targets_.size()); ref++) {
        ReplayDamageRef& part = recording->damageRefs[ref];
        if (part.truck != truck) continue;
        const Transform* const place = ResolveRelative(root, part.path);
        part.live = place ? place->Get<DamageTarget>() : nullptr;
        if (part.live) ListenToTarget(ref), RecordRestored(ref);
    }
}

// ---- The end

ReplayRecording::Shared ReplayRecorder::Finish() {
    if (finished_) return recording;
    for (int truck = 0; truck < int(trucks_.size()); truck++) {
        if (!trucks_[truck].car) continue;
        SampleScore(truck);  // the last points are often those that end the run
        if (trucks_[truck].damageDirty) SampleDamage(truck, Elapsed());
    }
    SampleScrapes();
    for (Group& group : groups_)
        if (group.dirty) CaptureKeyframe(group);
    Trim(recording->Duration() - MaxDuration);
    const float first = recording->tickTimes.front();
    for (float& time : recording->tickTimes) time -= first;
    for (ReplayEvent& event : recording->events)
        if (event.type == ReplayEventType::PropClock) event.a += RoundToInt(first * 1000);
    Abort();

    ReplayMeta& meta = recording->meta;
    meta.duration = recording->Duration();
    const int player = recording->PlayerTruck();
    const TruckRoot* const car = player >= 0 ? trucks_[player].car.Get() : nullptr;
    if (const TrickMachine* tricks = car ? car->trickController.get() : nullptr) {
        if (!timed_) meta.score = recording->ScoreAt(player, meta.duration), meta.bestCombo = tricks->bestComboScore;
        meta.highestJump = tricks->highestJump;
        meta.biggestDamage = tricks->biggestDamage;
    }
    ReplayHighlights::Compute(*recording);
    return recording;
}

void ReplayRecorder::Abort() {
    finished_ = true;
    Unsubscribe();
}

}  // namespace game
