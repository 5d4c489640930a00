#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

#include "engine/audio/voice.h"

namespace engine {

// One sound that should be heard now. The main thread hands over all of them anew each frame; a sound that is missing fades
// out.
struct VoiceOrder {
    static constexpr int64_t kNow = -1, kNever = std::numeric_limits<int64_t>::max();

    int64_t id = 0;  // larger than the ids of all older sounds
    std::shared_ptr<Samples> samples;
    Loudness loudness;
    double pitch = 1;
    bool loop = false, paused = false;
    int64_t end = kNever;  // in frames of the clock, as `start`

    // These count only for a new voice. A start in the past joins in where it would be by now; a delay begins when the order
    // is given.
    double position = 0;  // position in the clip, in frames
    int64_t start = kNow, delay = 0;
};

// What the mixer was playing at one moment.
struct MixerReadings {
    struct Voice {
        int64_t id;
        double position;  // in frames of its clip
    };
    int64_t clock = 0;
    int64_t newestId = 0;       // the highest id that was ever ordered: if a lower one is missing, that sound has ended
    std::vector<Voice> voices;  // by id
};

// Adds up all sounds. Whoever has the output calls Render, one at a time; that never waits for the main thread to finish
// anything, and neither allocates nor frees.
class Mixer {
public:
    Mixer();

    // Main thread. Orders must be sorted by id. Gives back a used list, to be filled the next time
    void Give(std::vector<VoiceOrder>&, bool paused);
    const MixerReadings& Take();  // what the mixer has reported last

    void Render(std::span<float> out);  // two channels
    void Pass(int frames);              // moves all sounds on as Render would, without mixing them

private:
    struct Playing {
        int64_t id;
        Voice voice;
        Loudness now, wanted;
        bool paused;
        int64_t start, end;
        bool ended = false;
    };

    void TakeOrders();
    void Start(const VoiceOrder&);
    void Change(Playing&, const VoiceOrder&);
    void DropEnded();
    void RenderBlock(float* out, int frames);
    void Advance(int frames);
    void Play(Playing&, int frames);
    void FadeOut(Playing&, int from);
    void PutReadings();

    MixerReadings seen_;                           // the copy that the main thread reads
    std::vector<std::shared_ptr<Samples>> freed_;  // for the main thread to free, since the mixer must not

    // The data that both threads use. The lock is only held for a swap.
    std::mutex swapping_;
    std::vector<VoiceOrder> given_;
    MixerReadings readings_;
    bool hasGiven_ = false, givenPause_ = false, hasReadings_ = false;
    std::vector<std::shared_ptr<Samples>> dropped_;

    // The rest belongs to whoever renders.
    std::vector<VoiceOrder> orders_;
    std::vector<Playing> playing_;  // by id
    std::vector<std::shared_ptr<Samples>> toDrop_;
    MixerReadings next_;
    int64_t clock_ = 0, newestId_ = 0;
    bool paused_ = false, isHeard_ = true;
    std::vector<float> mix_;  // the block that is being mixed, and fades that last beyond it
    std::vector<float> window_ = Voice::MakeWindow();
};

}  // namespace engine
