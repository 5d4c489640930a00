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
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/wheels/wheel.h"
#include "game/replay/playback/truck_poser.h"
#include "game/replay/recorder/trimming.h"
#include "game/replay/recording/highlights.h"

using namespace engine;

namespace game {

static constexpr std::size_t kRoomTicks = 4096, kRoomEvents = 2048;  // nearly three minutes

// That of the last physics step, wherever in the frame one asks.
static double StepTime() {
    return Time::InPhysicsStep() ? Time::Now() : Time::Now() - Time::StepFraction() * Time::FixedStep();
}

// ---- What is recorded

ReplayRecorder::ReplayRecorder(std::span<CarController* const> cars, const CarController* player, ReplayMeta meta,
                               bool timed)
    : _timed(timed), _startTime(StepTime()) {
    Recording->Meta = std::move(meta);
    Recording->TickTimes.reserve(kRoomTicks);
    Recording->Events.reserve(kRoomEvents);
    RootSet truckRoots;
    for (CarController* car : cars) {
        if (!car || !car->isInit || car->IsUIPreview) continue;
        truckRoots.insert(&car->GetTransform().Root().GetObject());
        AddTruck(*car, car == player);
    }
    for (const Ref<Transform>& part : _sampled) truckRoots.insert(&part->Root().GetObject());  // wheels that are off
    _racers.reserve(_trucks.size());
    AddLevel(truckRoots);
    Recording->Level = ReplayLevelManifest::Capture();
    Recording->LiveLevel = true;
    RootsAtStart = LoadedRootSet();
    Sample();
    RecordEarlierDamage();
}

void ReplayRecorder::AddTruck(CarController& car, bool isPlayer) {
    const int index = int(_trucks.size());
    Transform& root = car.GetTransform();
    ReplayTruck& data = Recording->Trucks.emplace_back();
    data.Name = TruckName(car);
    data.IsPlayer = isPlayer;
    data.PlayerName = isPlayer ? Recording->Meta.PlayerName : data.Name;
    data.Payload = BuildPayload(car);
    data.Live = &car;
    ReplayTruck::ForEachList([](auto& list) { list.reserve(kRoomTicks); }, data);
    for (auto channel : ReplayTruck::kChannels)
        (data.*channel).Ticks.reserve(kRoomTicks), (data.*channel).Values.reserve(kRoomTicks);

    data.RootTrack = AddTrack(root, "", index, -1);
    for (const Body* body : car.GetAll<Body>(Where::Below, Inactive::Include))
        if (Transform& part = body->GetTransform(); &part != &root)
            AddTrack(part, RelativePath(&root, part), index, data.RootTrack);
    for (const Ref<Wheel>& wheel : car.allWheels) {
        if (!wheel || TrackOf(&wheel->GetTransform()) >= 0) continue;
        const Transform* above = wheel->GetTransform().Parent();
        while (above && TrackOf(above) < 0) above = above->Parent();
        AddTrack(wheel->GetTransform(), RelativePath(&root, wheel->GetTransform()), index,
                 above ? TrackOf(above) : data.RootTrack);
    }

    _trucks.push_back({&car, CornerWheels(car), car.respawnTime});
    ListenToTruck(index);
    _groups.emplace_back();
    for (DamageTarget* target : car.GetAll<DamageTarget>(Where::Below, Inactive::Include))
        AddTarget(*target, index, RelativePath(&root, target->GetTransform()));
}

void ReplayRecorder::AddLevel(const RootSet& truckRoots) {
    // Trucks that are parked in an arena are others in each run, and never move.
    const auto isLevel = [](const Component& part) { return !part.Get<CarController>(Where::Above, Inactive::Include); };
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
        if (IsLevelScene(root->InScene())) {  // menus are animated too
            track(root->GetAll<Animator>(Where::Below, Inactive::Include));
            track(root->GetAll<Animation>(Where::Below, Inactive::Include));
        }
        for (DamageTarget* target : root->GetAll<DamageTarget>(Where::Below, Inactive::Include)) {
            if (!isLevel(*target)) continue;
            _groups.emplace_back();
            AddTarget(*target, -1, ScenePath(target->GetTransform()));
        }
        AddProps(*root);
    }
}

int ReplayRecorder::AddTrack(Transform& thing, std::string path, int truck, int reference) {
    ReplayTrack& track = Recording->Tracks.emplace_back();
    track.Path = std::move(path);
    track.Truck = truck;
    track.Reference = reference;
    track.Live = &thing;
    const std::size_t room = truck >= 0 ? kRoomTicks : 64;  // most of a level stays where it is
    track.Ticks.reserve(room), track.Positions.reserve(room), track.Rotations.reserve(room);
    _sampled.push_back(&thing);
    return int(_sampled.size()) - 1;
}

int ReplayRecorder::TrackOf(const Transform* thing) const {
    const auto found = std::ranges::find(_sampled, thing, &Ref<Transform>::Get);
    return found == _sampled.end() ? -1 : int(found - _sampled.begin());
}

std::string ReplayRecorder::TruckName(const CarController& car) {
    return car.TruckInfo ? car.TruckInfo->displayName : car.Name();
}

std::optional<Bytes> ReplayRecorder::BuildPayload(const CarController& car) try {
    if (!car.TruckInfo) return {};
    return MultiplayerFusion::SerializeSpawnPayload(MultiplayerFusion::BuildAssetPayload(*car.TruckInfo));
} catch (const std::exception&) {
    Log::Exception(std::current_exception());
    return {};
}

// ---- Ticks

float ReplayRecorder::Elapsed() const { return float(StepTime() - _startTime); }

void ReplayRecorder::Sample() {
    const double exact = StepTime() - _startTime;
    if (_finished || (_tick >= 0 && exact < _nextSample - SampleTolerance)) return;
    const auto now = float(exact);
    _tick++;
    _nextSample = std::max(_nextSample, exact) + SampleInterval;
    Recording->TickTimes.push_back(now);

    for (int truck = 0; truck < int(_trucks.size()); truck++)
        if (_trucks[truck].Clone.IsDestroyed()) EndRetarget(truck);
    SampleTracks();
    for (int truck = 0; truck < int(_trucks.size()); truck++)
        if (_trucks[truck].Car) SampleTruck(truck, now);
    SamplePositions();
    if (_clock) _clockKeys.Record(*Recording, _clock());
    for (FlipperSource& flipper : _flippers) SampleClock(flipper, now);
    if (now - _lastScrapeSample >= ScrapeInterval) _lastScrapeSample = now, SampleScrapes();
    // One a tick at most: a row of cars that was crushed together would stall a frame.
    const auto due = std::ranges::find_if(_groups, [&](const Group& group) {
        return group.Dirty && now - group.LastKeyframe >= KeyframeInterval && GroupSettled(group);
    });
    if (due != _groups.end()) CaptureKeyframe(*due);
    if (now - Recording->TickTimes.front() > MaxDuration + TrimSlack) Trim(now - MaxDuration);
}

void ReplayRecorder::SampleTracks() {
    for (std::size_t i = 0; i < _sampled.size(); i++) {
        const Transform* const thing = _sampled[i].Get();
        if (!thing) continue;
        ReplayTrack& track = Recording->Tracks[i];
        Vec3 position = thing->Position();
        Quat rotation = thing->Rotation();
        if (const Transform* frame = track.Reference >= 0 ? _sampled[track.Reference].Get() : nullptr) {
            const Quat back = Inverse(frame->Rotation());
            position = back * (position - frame->Position());
            rotation = back * rotation;
        }
        track.Record(_tick, position, rotation);
    }
}

void ReplayRecorder::Trim(float before) { _tick -= TrimTo(*Recording, before); }

// ---- What the mode says

void ReplayRecorder::SetClock(std::function<float()> seconds, bool countdown) {
    _clock = std::move(seconds);
    _clockKeys = {countdown};
}

void ReplayRecorder::SetFinishTime(const CarController& car, float seconds) {
    for (ReplayTruck& truck : Recording->Trucks)
        if (truck.Live.Get() == &car && seconds > 0) truck.FinishTime = seconds;
}

void ReplayRecorder::RetargetTruck(const CarController& car, CarController* copy) {
    const auto source = std::ranges::find(_trucks, &car, [](const TruckSource& truck) { return truck.Car.Get(); });
    if (_finished || !copy || source == _trucks.end()) return;
    source->Clone = copy;
    for (std::size_t i = 0; i < _sampled.size(); i++) {
        const ReplayTrack& track = Recording->Tracks[i];
        if (track.Truck != source - _trucks.begin()) continue;
        if (Transform* same = ResolveRelative(copy->GetTransform(), track.Path)) _sampled[i] = same;
    }
}

void ReplayRecorder::EndRetarget(int truck) {
    _trucks[truck].Clone = nullptr;
    for (std::size_t i = 0; i < _sampled.size(); i++)
        if (Recording->Tracks[i].Truck == truck) _sampled[i] = Recording->Tracks[i].Live;
}

// ---- The end

ReplayRecording::Shared ReplayRecorder::Finish() {
    if (_finished) return Recording;
    for (int truck = 0; truck < int(_trucks.size()); truck++)
        if (_trucks[truck].Car && _trucks[truck].DamageDirty) SampleDamage(truck, Elapsed());
    SampleScrapes();
    for (Group& group : _groups)
        if (group.Dirty) CaptureKeyframe(group);
    Trim(Recording->Duration() - MaxDuration);
    const float first = Recording->TickTimes.front();
    for (float& time : Recording->TickTimes) time -= first;
    for (ReplayEvent& event : Recording->Events)
        if (event.Type == ReplayEventType::PropClock) event.A += RoundToInt(first * 1000);
    Abort();

    ReplayMeta& meta = Recording->Meta;
    meta.Duration = Recording->Duration();
    const int player = Recording->PlayerTruck();
    const CarController* const car = player >= 0 ? _trucks[player].Car.Get() : nullptr;
    if (const TrickMachine* tricks = car ? car->trickController.get() : nullptr) {
        if (!_timed) meta.Score = tricks->Total, meta.BestCombo = tricks->BestComboScore;
        meta.HighestJump = tricks->HighestJump;
        meta.BiggestDamage = tricks->BiggestDamage;
    }
    ReplayHighlights::Compute(*Recording);
    return Recording;
}

void ReplayRecorder::Abort() {
    _finished = true;
    Unsubscribe();
}

}  // namespace game
