#pragma once

#include <string>

#include "content/make/sound/synth.h"

// Speech from text, by the voices that Flite brings. English only.
namespace game::make {

struct Speaker {
    std::string voice = "rms";  // "rms", a man, or "slt", a woman
    float pitch = 110;          // hertz on average, when calm
    float melody = 1;           // how far the voice rises and falls; 1: as Flite has it
    float pace = 1;             // how fast, when calm
    float temper = 1;           // how strongly excitement changes the voice
};

// Excitement is 0 to 1. Silence before the first word and after the last is cut off. Throws Error for an unknown voice.
Samples Speak(const std::string& text, const Speaker&, float excitement);

// As heard in an arena: from a box with a microphone, over horns on poles, with an echo from the stands. Adds the echo's
// last 0.4 s to the end.
Samples OverLoudspeakers(Samples);

}  // namespace game::make
