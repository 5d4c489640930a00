#pragma once

#include <span>
#include <string_view>

#include "content/make/sound/synth.h"

// The players of a rock band. Each adds what they play to a sound that is long enough for it.
namespace game::make {

struct Note {
    int first = 0, length = 0;  // samples
    int key = 0;                // semitones: 69 is A4, 440 Hz
    bool damped = false;        // strings: muted with the palm; drums: a soft stroke
    float strength = 1;
};

struct Player {
    std::string_view name;
    bool tuned;  // false: the instrument ignores `key`
    void (*play)(std::span<const Note>, Samples& into);
};
const Player* FindPlayer(std::string_view name);  // kick snare tom hat crash bass chords lead; nullptr: none

}  // namespace game::make
