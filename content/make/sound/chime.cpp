#include <algorithm>
#include <cmath>

#include "content/make/sound/voices.h"

namespace game::make {
namespace {

constexpr float kOvertone = 2.76f;  // the overtone of a bar that is free at both ends

void AddNote(Samples& sound, std::size_t first, float hertz, const Chime& chime) {
    Hiss hiss{int(first)};
    LowPass dull(hertz * 3);
    float phase = 0;
    for (std::size_t i = first; i < sound.size(); i++) {
        const float t = float(i - first) / kRate, left = std::exp(-t / chime.ring);
        phase += kTurn * hertz * std::pow(chime.glide, std::min(1.f, t / (3 * chime.ring))) / kRate;
        const float tone = std::sin(phase) + chime.bright * left * std::sin(phase * kOvertone);
        const float swell = std::min(1.f, t / chime.attack);
        sound[i] += swell * left * engine::Lerp(tone, 3 * dull(hiss()), chime.noise);
    }
}

}  // namespace

Samples Play(const Chime& chime) {
    Samples sound(std::size_t(kRate * chime.seconds));
    for (std::size_t note = 0; note < chime.notes.size(); note++)
        AddNote(sound, std::size_t(float(note) * chime.step * kRate), chime.notes[note], chime);
    Fade(sound, 0, 300);
    return sound;
}

}  // namespace game::make
