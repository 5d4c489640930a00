#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/audio/source.h"
#include "game/replay/music/music_catalog.h"
#include "game/replay/music/sound_clips.h"

// Sounds that keep in step with a replay. Each frame they are told where they should be, and jump there if they are not.
namespace game {

// A sound source that the game's volume settings don't affect.
class Speaker {
public:
    explicit Speaker(engine::SceneObject& host, bool loop = false);
    Speaker(Speaker&& other) noexcept : source_(std::exchange(other.source_, nullptr)) {}
    Speaker& operator=(Speaker&& other) noexcept { return std::swap(source_, other.source_), *this; }
    ~Speaker() { Destroy(source_.Get()); }

    engine::AudioSource* operator->() const { return &*source_; }
    void Cue(engine::AudioClip&, float seconds, float pitch, double atClock);

private:
    engine::Ref<engine::AudioSource> source_;
};

// An effect, a spoken line, or a loop.
class SfxVoice {
public:
    SfxVoice(engine::SceneObject& host, SoundClips::Clip clip, bool loop = false)
        : clip_(std::move(clip)), speaker_(host, loop) {}

    const LoadedSound& Clip() const { return *clip_; }
    // `seconds`: the position in the clip. Outside the clip, nothing is heard
    void Follow(float seconds, float pitch, float volume);
    void Stop();

private:
    bool Drifted(float seconds) const;

    SoundClips::Clip clip_;
    Speaker speaker_;
    std::optional<double> startedAt_;  // when it started, in the audio clock's time; none: it isn't playing
};

// A song, piece after piece, joined exactly on two sources.
class MusicVoice {
public:
    MusicVoice(engine::SceneObject& host, const ReplayMusicCatalog::Song& song, SoundClips::Clip clip)
        : song_(&song), clip_(std::move(clip)), speakers_{Speaker(host), Speaker(host)} {}

    const LoadedSound& Clip() const { return *clip_; }
    void RefreshPlan(const ReplayAudio&, float targetSeconds);
    void Follow(const ReplayAudio&, float seconds, float pitch, float gain);  // goes to this position of the plan
    void Stop();

private:
    struct PlanInputs {
        float target, offset;
        bool fit;
    };
    // At this time of the audio clock, the active source is at that time of the song.
    struct Run {
        int segment;
        double clock;
        float source, pitch;
        int active = 0, driftFrames = 0;
        bool queued = false;  // the next segment is scheduled already
    };

    void Begin(float seconds, float pitch);
    void Advance();
    bool Drifted(float seconds);

    const ReplayMusicCatalog::Song* song_;
    SoundClips::Clip clip_;
    std::array<Speaker, 2> speakers_;
    std::optional<PlanInputs> planned_;
    std::vector<ReplayMusicCatalog::Segment> plan_;
    std::optional<Run> run_;
};

}  // namespace game
