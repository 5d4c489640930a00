#pragma once

#include <memory>
#include <optional>

#include "engine/scene/behaviour.h"
#include "game/framework/core/time_scale.h"
#include "game/replay/recording/object_paths.h"
#include "game/replay/recording/replay_recording.h"

namespace game {

class LevelChanges;
class ReplayStage;

// Plays a recording in the scene that it is bound to, as its edit says. It is the clock; ReplayStage moves the things.
// While it lives, game time runs at the rate of playback, and stands still in a pause. There is one at a time.
class ReplayPlayer final : public engine::Behaviour {
public:
    static constexpr float SeekThreshold = 1.5f;  // seconds: a longer jump ahead builds the scene's state anew
    static constexpr float RepeatLookAhead = 0.25f;

    ReplayPlayer();
    ~ReplayPlayer() override;

    // At the start of the edit, playing. Loose things that are not among the roots from before the run are hidden.
    static ReplayPlayer& Begin(ReplayRecording::Shared, const RootSet& rootsAtStart);
    void End();  // gives the scene back, as the recording leaves it, and goes

    bool Playing = true;  // clears itself at the end
    float Speed = 1;      // on top of what the edit says
    bool AutoAdvance = true;

    ReplayRecording& Recording() const { return *_recording; }
    const ReplayRecording::Shared& SharedRecording() const { return _recording; }
    ReplayEdit& Edit() const { return _recording->Meta.Edit; }

    // ---- Time of the recording
    float CurrentTime() const { return _time; }
    float Timeline() const { return _repeat ? _repeat->InsertAt() : _time; }  // stands still during an instant replay
    float StartTime() const;
    float EndTime() const;
    void SetTime(float);  // within those two. Leaves the teaser, and an instant replay

    // ---- Seconds of playback
    float Length() const;
    float Since(float time) const;  // with instant replays in between; negative for what lies ahead
    float Heard(float time) const;  // without them, but inside the one that plays

    // ---- The teaser, and instant replays
    bool InTeaser() const { return _inTeaser; }
    bool AfterTeaser() const { return _afterTeaser; }
    const ReplayRepeat* Repeat() const { return _repeat ? &*_repeat : nullptr; }  // a copy of the one that plays
    float RepeatElapsed() const { return _repeat ? _repeat->Elapsed(_time) : 0; }
    bool NearRepeat() const { return _repeat || DueRepeat(_time + RepeatLookAhead) >= 0; }
    const ReplayTransition* Seam(float& progress) const;  // into or out of one. Good until the next call
    void PlayRepeat(const ReplayRepeat&, float elapsed);

    // ---- A level that has changed since. What was added is hidden at first
    int LevelAdded() const;
    int LevelRemoved() const;
    bool LevelChanged() const { return LevelAdded() > 0 || LevelRemoved() > 0; }
    bool LevelAddedShown() const;
    void ShowLevelAdded(bool);

    void PauseAudio(bool);

    void OnUpdate() override;
    void OnDestroy() override;

    static constexpr int kOrder = -100;  // all others see the poses of this frame
    static void Describe(engine::Type<ReplayPlayer>&);

private:
    // The instant replays that were played where the timeline stands.
    struct Passed {
        float at;
        int index;
        float seconds;
    };

    float Rate() const;
    void Step(float to);
    void Seek(float time);
    void Advance(float time);
    void MoveTo(float time);

    void BeginTeaser();
    void EndTeaser();
    int DueRepeat(float until) const;  // its place in the edit; -1: none
    void BeginRepeat(const ReplayRepeat&, int index, float from);
    void EndRepeat();
    void LeaveRepeat();

    ReplayRecording::Shared _recording;
    std::unique_ptr<ReplayStage> _stage;  // until the end
    std::unique_ptr<LevelChanges> _levelChanges;
    float _time = 0;
    bool _atTop = true;  // the teaser is still to come
    bool _inTeaser = false, _afterTeaser = false, _audioPaused = false;

    std::optional<ReplayRepeat> _repeat, _lastRepeat;
    int _repeatIndex = -1;
    std::optional<Passed> _passed;
    mutable ReplayTransition _seam;

    Timescale::TimescaleSource _timescale;
    float _timescaleValue = -1;
};

}  // namespace game
