#include "content/make/sound/band.h"

#include <algorithm>
#include <cmath>

namespace game::make {
namespace {

float Hertz(float key) { return 440 * std::exp2((key - 69) / 12); }

void Mix(const Samples& sound, int first, float loud, Samples& into) {
    const std::size_t count = std::min(sound.size(), into.size() - std::min(into.size(), std::size_t(first)));
    for (std::size_t i = 0; i < count; i++) into[std::size_t(first) + i] += loud * sound[i];
}

// ---- Drums

// A skin, which is tighter at the moment of the stroke, and the noise of stick and snares.
struct Drum {
    // `hertz`: the drum's tone; `sweep`: how many times higher it begins; `dies`: how quickly it dies away, for each second
    float hertz, sweep, dies;
    // How loud the noise is, the frequencies between which it lies, and how quickly it dies away
    float noise, low, high, noiseDies;
    float loud;
};

Samples Strike(const Drum& drum, int seed) {
    Samples sound(std::size_t(5 * kRate / std::min(drum.dies, drum.noiseDies)));
    Hiss hiss(int(drum.low) + seed);
    const float place = 1 + 0.012f * float(seed);  // where the stick hits the skin
    LowPass top(drum.high), bottom(drum.low), bottomAgain(drum.low);
    float phase = 0;
    for (std::size_t i = 0; i < sound.size(); i++) {
        const float t = float(i) / kRate;
        phase += kTurn * drum.hertz * place * (1 + drum.sweep * std::exp(-t * 45)) / kRate;
        float noise = top(hiss());
        noise -= bottom(noise);
        noise -= bottomAgain(noise);
        sound[i] = std::tanh(1.5f * std::sin(phase) * std::exp(-t * drum.dies) +
                             drum.noise * noise * std::exp(-t * drum.noiseDies));
    }
    Fade(sound, 8, 400);
    return sound;
}

template <Drum drum> void Beat(std::span<const Note> notes, Samples& into) {
    const Samples strokes[] = {Strike(drum, 0), Strike(drum, 1), Strike(drum, 2), Strike(drum, 3)};
    for (const Note& note : notes)  // one of four recordings, chosen by the time of the note, so that strokes differ
        Mix(strokes[note.first % 4], note.first, drum.loud * note.strength * (note.damped ? 0.45f : 1), into);
}

// ---- Strings

// A burst of noise runs round a loop as long as one wave, and loses its edges each time.
void Pluck(const Note& note, float key, float bright, Samples& into) {
    const float period = kRate / Hertz(key) - 0.5f;  // the averaging below delays by half a sample
    const std::size_t whole = std::size_t(period);
    const float rest = period - float(whole), keep = std::pow(note.damped ? 1e-7f : 0.45f, period / kRate);
    Samples string(std::size_t(note.length) + whole + 2);
    Hiss hiss(note.first + note.key);
    LowPass pick(note.damped ? bright / 4 : bright);
    for (std::size_t i = 0; i < whole + 2; i++) string[i] = pick(1 - 2 * float(i) / period + 0.4f * hiss());
    for (std::size_t i = whole + 2; i < string.size(); i++) {
        const float* back = &string[i - whole - 2];
        string[i] = keep * 0.5f * ((1 - rest) * (back[2] + back[1]) + rest * (back[1] + back[0]));
    }
    Fade(string, 24, 500);
    Mix(string, note.first, note.strength, into);
}

// An amplifier turned up too far, and a loudspeaker that is deaf to the worst of it.
void Amplify(Samples& sound, float drive, float highest) {
    LowPass mud(180), hum(60), cone[] = {LowPass(highest), LowPass(highest), LowPass(highest)};
    for (float& x : sound) {
        // The offset of 0.2 bends both halves of a wave differently, which adds even overtones
        x = std::tanh(drive * (x - 0.8f * mud(x)) + 0.2f) - std::tanh(0.2f);
        x -= hum(x);
        for (LowPass& stage : cone) x = stage(x);
    }
}

void Bass(std::span<const Note> notes, Samples& into) {
    Samples sound(into.size());
    for (const Note& note : notes)
        Pluck({note.first, note.length, note.key, false, note.strength}, float(note.key), 900, sound);
    LowPass round(700), hum(25);
    for (float& x : sound) x = round(std::tanh(1.6f * (x - hum(x))));
    Mix(sound, 0, 0.34f, into);
}

// Root, fifth and octave, on two guitars that are not quite in tune and not quite together.
void Chords(std::span<const Note> notes, Samples& into) {
    for (const int guitar : {0, 1}) {
        Samples sound(into.size());
        for (Note note : notes)
            for (const float step : {0.f, 7.f, 12.f}) {
                note.first += 70 + 130 * guitar;
                Pluck(note, float(note.key) + step + (guitar ? 0.06f : -0.04f), 3000, sound);
            }
        Amplify(sound, 9, guitar ? 5200 : 6500);
        Mix(sound, 0, 0.19f, into);
    }
}

void Lead(std::span<const Note> notes, Samples& into) {
    Samples sound(into.size());
    for (const Note& note : notes) Pluck(note, float(note.key), 5000, sound);
    Amplify(sound, 22, 4800);
    Mix(sound, 0, 0.2f, into);
    Mix(sound, kRate / 3, 0.06f, into);  // the echo from the far stand
}

constexpr Player kPlayers[] = {
    {"kick", false, Beat<Drum{52, 2.6f, 13, 1.2f, 1200, 5000, 160, 0.75f}>},
    {"snare", false, Beat<Drum{185, 0.5f, 32, 3.2f, 700, 8000, 17, 0.52f}>},
    {"tom", false, Beat<Drum{98, 0.7f, 10, 0.7f, 500, 4000, 60, 0.48f}>},
    {"hat", false, Beat<Drum{0, 0, 50, 2, 6000, 14000, 50, 0.3f}>},
    {"crash", false, Beat<Drum{0, 0, 3, 2, 3200, 11000, 3, 0.3f}>},
    {"bass", true, Bass},
    {"chords", true, Chords},
    {"lead", true, Lead},
};

}  // namespace

const Player* FindPlayer(std::string_view name) {
    const Player* found = std::ranges::find(kPlayers, name, &Player::name);
    return found == std::end(kPlayers) ? nullptr : found;
}

}  // namespace game::make
