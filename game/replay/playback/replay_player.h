#pragma once

#include <memory>
#include <optional>

#include "engine/core/turns.h"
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
    void End();  // gives the scene back as the recording has left it, and destroys the player

    bool playing = true;  // becomes false at the end
    float speed = 1;      // multiplied with the speed that the edit sets
    bool autoAdvance = true;

    ReplayRecording& Recording() const { return *recording_; }
    const ReplayRecording::Shared& SharedRecording() const { return recording_; }
    ReplayEdit& Edit() const { return recording_->meta.edit; }

    // ---- Time of the recording
    float CurrentTime() const { return time_; }
    float Timeline() const { return repeat_ ? repeat_->InsertAt() : time_; }  // stands still during an instant replay
    float StartTime() const;
    float EndTime() const;
    void SetTime(float);  // limited to StartTime and EndTime. Leaves the teaser, and an instant replay

    // ---- Seconds of playback
    float Length() const;
    float Since(float time) const;  // how long ago that time was, with instant replays in between; negative if it lies ahead
    float Heard(float time) const;  // like Since, but without instant replays, except for the one that is playing

    // ---- The teaser, and instant replays
    bool InTeaser() const { return inTeaser_; }
    bool AfterTeaser() const { return afterTeaser_; }
    const ReplayRepeat* Repeat() const { return repeat_ ? &*repeat_ : nullptr; }  // the instant replay that is playing
    int RepeatIndex() const { return repeatIndex_; }  // its index in the edit, since another one may be exactly like it
    float RepeatElapsed() const { return repeat_ ? repeat_->Elapsed(time_) : 0; }
    bool NearRepeat() const { return repeat_ || DueRepeat(time_ + RepeatLookAhead) >= 0; }
    // The transition into or out of an instant replay that is under way; nothing: none is
    std::optional<ReplayTransition> Seam(float& progress) const;
    void PlayRepeat(int index, float elapsed);

    // ---- A level that has changed since. What was added is hidden at first
    int LevelAdded() const;
    int LevelRemoved() const;
    bool LevelChanged() const { return LevelAdded() > 0 || LevelRemoved() > 0; }
    bool LevelAddedShown() const;
    void ShowLevelAdded(bool);

    void PauseAudio(bool);

    void OnUpdate() override;
    void OnDestroy() override;

    static constexpr int kOrder = engine::Order::kReplay;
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
    void EndDeleted();
    void Seek(float time);
    void Advance(float time);
    void MoveTo(float time);

    void BeginTeaser();
    void EndTeaser();
    int DueRepeat(float until) const;  // index in the edit; -1: none
    void BeginRepeat(int index, float from);
    void EndRepeat();
    void LeaveRepeat();

    ReplayRecording::Shared recording_;
    std::unique_ptr<ReplayStage> stage_;  // nullptr after End
    std::unique_ptr<LevelChanges> levelChanges_;
    float time_ = 0;
    bool atTop_ = true;  // the teaser is still to come
    bool inTeaser_ = false, afterTeaser_ = false, audioPaused_ = false;

    std::optional<ReplayRepeat> repeat_, lastRepeat_;
    int repeatIndex_ = -1;
    std::optional<Passed> passed_;

    Timescale::TimescaleSource timescale_;
    float timescaleValue_ = -1;
};

}  // namespace game
