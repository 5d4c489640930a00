#pragma once

#include <map>
#include <unordered_map>
#include <vector>

#include "engine/core/event.h"
#include "game/replay/playback/taken_props.h"
#include "game/replay/playback/taken_truck.h"
#include "game/replay/recording/object_paths.h"
#include "game/replay/recording/replay_recording.h"

namespace engine {
class Behaviour;
class Body;
class Collider;
}  // namespace engine

namespace game {

// The scene while a recording plays in it. All that was recorded is taken off the simulation, and shown as it was at a time.
// Source files: replay_stage.cpp (taking and giving back), stage_time.cpp (events and poses).
class ReplayStage {
public:
    ReplayStage(ReplayRecording& bound, const RootSet& rootsAtStart);
    ReplayStage(const ReplayStage&) = delete;
    void Release();  // gives the scene back as the recording has left it, at rest. Don't call it once the scene is destroyed

    void Seek(float time);          // moves to any time, for which damage is built anew from keyframes
    void Advance(float time);       // moves a little ahead, and shows the events on the way as they happen
    void ShowInMotion(float time);  // shows smoke and dust as if the game had run till now. Seek does so by itself

private:
    template <class T> using Ref = engine::Ref<T>;

    // What a keyframe restores at once: the meshes of a truck, or one of the level.
    struct Group {
        int truck;
        std::vector<int> refs = {};
        bool stale = false;  // the scene does not show what the events so far make of it
        int keyframe = -1;   // the last keyframe before the target of a seek; -1: none
    };
    struct BodyState {
        bool kinematic, interpolated;
    };
    struct TargetState {
        bool suppressed;
        std::vector<GameEntities::Hit> hits;
    };

    // replay_stage.cpp
    void BuildGroups();
    void TakeTruck(int index);
    void TakeTrack(ReplayTrack&);
    void TakeTarget(int ref);
    void Suppress(DamageTarget&);
    void Hold(engine::Body&);
    void HoldTracked();
    void SwitchOff(engine::Behaviour*);
    void HideDebris(const RootSet& rootsAtStart);
    bool IsDebrisRoot(const engine::SceneObject&) const;
    void DestroyPlaybackDebris(bool allKinds) const;

    // stage_time.cpp
    int LastEventAt(float time) const;
    Group* GroupOf(const ReplayEvent&);  // nullptr: the event doesn't change any group
    void MarkStale(int lastEvent);
    std::vector<int> MachineryEvents(int after, int last);
    std::vector<DamageTarget*> LiveTargets(std::span<const int> refs) const;
    void Straighten(const Group&);
    void ResetMachinery();
    void ApplyKeyframe(const ReplayKeyframe&) const;
    void Apply(const ReplayEvent&, bool seeking);
    void ApplyDamage(const ReplayEvent&, bool seeking) const;
    void AfterTruckEvents();
    void ApplyPoses(float time);

    ReplayRecording& recording_;
    TakenProps props_;
    std::vector<TakenTruck> trucks_;
    std::vector<Group> groups_;
    std::vector<int> groupOfRef_, groupOfTruck_;
    std::map<std::pair<int, int>, ReplayTrack*> pieceTracks_;  // by damage reference and number
    std::vector<engine::Subscription> pieceHandlers_;
    int appliedEvent_ = -1;
    bool machineryStale_ = true;  // true: a truck may still show failures that happen only later

    // The state of each body before the replay, to be restored afterwards
    std::unordered_map<Ref<engine::Body>, BodyState> bodies_;
    std::unordered_map<Ref<DamageTarget>, TargetState> suppressed_;
    std::vector<Ref<engine::Behaviour>> disabledBehaviours_;
    std::vector<Ref<engine::Collider>> disabledTriggers_;
    std::vector<Ref<engine::SceneObject>> hiddenDebris_;
    RootSet rootsAtBegin_, protectedRoots_;
};

}  // namespace game
