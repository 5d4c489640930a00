#pragma once

#include <vector>

#include "engine/audio/mixer.h"

namespace engine {

class AudioSource;

// The sources that are heard or soon will be. Audio asks them once a frame.
struct Sounding {
    static void Add(AudioSource&);
    static void TakeReadings(const MixerReadings&);
    static void AddOrders(std::vector<VoiceOrder>&);  // sorted by id
};

}  // namespace engine
