#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "engine/core/event.h"
#include "engine/scene/component.h"
#include "game/replay/recorder/clock_keys.h"
#include "game/replay/recording/object_paths.h"
#include "game/replay/recording/replay_recording.h"

namespace game {

class ObstacleFlipperController;
class TrickMachine;
class Wheel;

// Records one run while it is played. It takes the trucks and the level as they are when it is made, and serves once.
// A tick takes no memory: lists have room for minutes, and double when that is used up.
// Source files: replay_recorder.cpp (what is recorded, ticks, the end), truck_samples.cpp, recorded_events.cpp.
class ReplayRecorder {
public:
    // Seconds.
    static constexpr float SampleInterval = 0.04f, SampleTolerance = 0.001f;
    static constexpr float KeyframeInterval = 5, BusyKeyframeInterval = 2, ScrapeInterval = 0.25f, DamageInterval = 0.5f;
    static constexpr float MaxDuration = 900, TrimSlack = 60;

    // `timed`: the run is a race, so it has positions and its tricks don't count.
    ReplayRecorder(std::span<TruckRoot* const> cars, const TruckRoot* player, ReplayMeta, bool timed);
    ReplayRecorder(const ReplayRecorder&) = delete;

    const ReplayRecording::Shared recording = std::make_shared<ReplayRecording>();
    RootSet rootsAtStart;
    bool Finished() const { return finished_; }
    float Elapsed() const;

    void Sample();  // call it in each physics step
    ReplayRecording::Shared Finish();
    void Abort();

    // Values that only the game mode knows.
    void SetClock(std::function<float()> seconds, bool countdown);  // NaN: the mode shows no clock at the moment
    // Nothing means that the score isn't known any more, and stays as it was
    void SetScore(std::function<std::optional<int>(TruckRoot&)> score) { score_ = std::move(score); }
    void SetPosition(std::function<int(TruckRoot&)> position) { position_ = std::move(position); }
    void SetFinishTime(const TruckRoot&, float seconds);
    void RetargetTruck(const TruckRoot&, TruckRoot* copy);  // records the poses of `copy` as long as that exists
    TruckRoot* PlayersTruck() const;
    void ReplacePlayersTruck(TruckRoot& fresh);  // a repair built it anew: to the viewer it is the same truck

    static std::string TruckName(const TruckRoot&);
    static std::optional<engine::Bytes> BuildPayload(const TruckRoot&);
    static int DamageOf(const TruckRoot&);  // 0 to ReplayTruck::DamageScale
    static std::string TrickId(std::string_view name);

private:
    template <class T> using Ref = engine::Ref<T>;

    // Sources have the same places in their lists as their records in the recording.
    struct TruckSource {
        Ref<TruckRoot> car;
        std::array<Ref<Wheel>, ReplayTruck::WheelCount> wheels;
        double lastRespawn;
        const TrickMachine* tricks = nullptr;  // only compared, never used: it may be destroyed
        std::vector<engine::Subscription> trickHandlers = {};
        Ref<TruckRoot> clone = {};
        bool damageDirty = true, wasFinished = false;
        float lastDamageSample = -engine::kInfinity;
        int finishOrder = 0;  // 1: the truck came first; 0: it hasn't finished
    };
    struct FlipperSource {
        int prop;
        Ref<ObstacleFlipperController> flipper;
        std::optional<float> clockOffset = {};
    };
    struct TargetSource {
        int group, scrapeTotal;
    };
    struct Group {  // the meshes of a truck, or one of the level
        std::vector<int> members;
        bool dirty = false;
        float lastKeyframe = -engine::kInfinity;
        int hits = 0;                                    // hits since the last keyframe. A seek has to repeat them
        StateLayer::Shared meshState = {}, scrape = {};  // the states at the last keyframe
    };

    // replay_recorder.cpp
    void AddTruck(TruckRoot&, bool isPlayer);
    void AddLevel(const RootSet& truckRoots);
    int AddTrack(engine::Transform&, std::string path, int truck, int reference);
    int TrackOf(const engine::Transform*) const;  // -1: the object isn't recorded
    void SampleTracks();
    void EndRetarget(int truck);
    bool KeyframeDue(const Group&, float now) const;
    void Trim(float before);

    // truck_samples.cpp
    void SampleTruck(int truck, float now);
    void SampleScore(int truck);
    void SampleFinish(int truck);
    void SampleDamage(int truck, float now);
    void SamplePositions();

    // recorded_events.cpp
    ReplayEvent& AddEvent(ReplayEventType, int target, int a = 0, int b = 0);
    void ListenToTruck(int truck);
    void ListenToTricks(int truck, TrickMachine*);
    void AddTarget(DamageTarget&, int truck, std::string path);  // adds the mesh to the newest group
    void ListenToTarget(int ref);
    void RecordRestored(int ref);
    void MarkDamaged(int ref);
    void RecordEarlierDamage();
    void SampleScrapes();
    bool GroupSettled(const Group&) const;
    void CaptureKeyframe(Group&);
    int AddProp(const engine::Component&);
    void AddProps(engine::SceneObject& root);
    void SampleClock(FlipperSource&, float now);
    void Unsubscribe();

    const bool timed_;
    const double startTime_;
    bool finished_ = false;
    int tick_ = -1, finishCount_ = 0;
    double nextSample_ = 0;
    float lastScrapeSample_ = 0;

    std::vector<TruckSource> trucks_;
    std::vector<Ref<engine::Transform>> sampled_;  // for each track, the object that it records
    std::vector<TargetSource> targets_;
    std::vector<Group> groups_;
    std::vector<FlipperSource> flippers_;
    std::vector<engine::Subscription> handlers_;
    std::vector<int> racers_;

    std::function<float()> clock_;
    ClockKeys clockKeys_;
    std::function<std::optional<int>(TruckRoot&)> score_;
    std::function<int(TruckRoot&)> position_;
};

}  // namespace game
