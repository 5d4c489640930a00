// What engines sound like, from `.motor` recipes: one line says how it is built, and four recordings come of it, NAME_idle,
// NAME_revup, NAME_drive and NAME_revdown.
//     motor idle=1040 pipes=1.55,1.67 lope=0.6       see sound/voices.h for all values
// All engines are recorded alike, and the game relies on it: it goes over from one recording to another at the speed and the
// loudness that are heard (game/driving/audio/truck_engine.cpp).
// A `.cycles` recipe has the same line, and gives NAME.bank: single cycles, see game/driving/audio/grain_player.h.
#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <vector>

#include "content/make/noise.h"
#include "content/make/recipe.h"
#include "content/make/sound/voices.h"

namespace game::make {
namespace {

struct Take {
    std::string_view name;
    MotorRun run;
    engine::Vec2 loudness;  // decibels over the drive loop, from the speed of idle to the highest
};

// The game plays them at volumes of its own: idle 11 dB below the drive loop, the others 1 and 3 dB.
constexpr Take kTakes[] = {
    {"_idle", {{1, 1}, {0.1f, 0.1f}, 4}, {0, 0}},
    {"_revup", {{1, 5}, {0.6f, 1}, 1.5f, 0.7f}, {-3, 1}},
    {"_drive", {{5, 5}, {1, 1}, 4}, {0, 0}},
    {"_revdown", {{5, 1}, {0.6f, 0.05f}, 2.2f, 0.9f}, {-8, -0.5f}},
};

// Makes each moment as loud as its speed asks for, whatever the motor makes of it.
void Balance(Samples& sound, const Take& take) {
    constexpr float kDriving = 0.106f;  // the average loudness of the drive loop
    std::vector<double> power{0};
    for (const float x : sound) power.push_back(power.back() + double(x) * x);
    const std::size_t reach = take.run.Loops() ? sound.size() : kRate / 5;  // holds a whole turn of any motor at idle
    for (std::size_t i = 0; i < sound.size(); i++) {
        const std::size_t first = i - std::min(i, reach), last = std::min(i + reach, sound.size());
        const float average = float(std::sqrt((power[last] - power[first]) / double(last - first)));
        const float left = 1 - Clamp01(float(i) / float(sound.size()) / take.run.reached);
        const float slow = take.run.speed.y < take.run.speed.x ? 1 - std::pow(left, 2.5f) : std::pow(left, 1.7f);
        const float wanted = take.loudness.y + (take.loudness.x - take.loudness.y) * slow;
        sound[i] = std::tanh(sound[i] * kDriving / std::max(average, 1e-6f) * std::pow(10.f, wanted / 20));
    }
}

Motor ReadMotor(const Node& line) {
    Motor motor;
    motor.idle = line.Get("idle", motor.idle);
    motor.cylinders = line.Get("cylinders", motor.cylinders);
    motor.pipes = line.Get("pipes", motor.pipes);
    motor.chest = line.Get("chest", motor.chest);
    motor.lope = line.Get("lope", motor.lope);
    motor.rough = line.Get("rough", motor.rough);
    motor.knock = line.Get("knock", motor.knock);
    motor.blower = line.Get("blower", motor.blower);
    motor.seed = line.Get("seed", motor.seed);
    if (motor.idle < 100 || motor.cylinders < 1) line.Fail("No motor runs like that");
    return motor;
}

const engine::Maker motor{".motor", 7, [](const Node& recipe, std::string_view path) {
                              const Motor motor = ReadMotor(recipe);
                              MadeFiles made;
                              for (const Take& take : kTakes) {
                                  Samples sound = Play(motor, take.run);
                                  Balance(sound, take);
                                  if (!take.run.Loops()) Fade(sound, 400, 6000);
                                  made[std::string(path).append(take.name) + ".flac"] = SoundFile(sound, 2);
                              }
                              return made;
                          }};

// ---- Single cycles

template <class T> void Write(engine::Bytes& file, T number) {
    const auto bytes = std::bit_cast<std::array<std::byte, sizeof(T)>>(number);
    file.insert(file.end(), bytes.begin(), bytes.end());
}

// Two turns of the shaft contain every stroke. Pieces are half as long again: each fades into the next over a third of its
// length, and there, the same strokes must meet. For each speed, there are two pieces with load and two without.
engine::Bytes CyclesOf(const Motor& motor) {
    // Pitches of the pieces, by which the game chooses: at idle, the factor from one to the next, and the greatest multiple
    constexpr float kHertzAtIdle = 26, kStep = 1.15f, kFastest = 6.5f;
    constexpr std::size_t kOfEach = 2;
    struct Cycle {
        int32_t start, length;
        float hertz;
        int32_t loaded;
    };
    std::vector<Cycle> cycles;
    std::vector<int16_t> samples;
    for (float speed = 1; speed < kFastest; speed *= kStep)
        for (const bool loaded : {false, true}) {
            const float load = loaded ? 1 : 0.1f, turns = speed * motor.idle / 120;
            Samples sound = Play(motor, {{speed, speed}, {load, load}, kOfEach / turns});
            Level(sound, loaded ? 0.12f : 0.06f, 0.9f);
            const std::size_t cycle = std::size_t(kRate / turns), length = 3 * cycle / 2;
            for (std::size_t i = 0; i < kOfEach; i++) {
                cycles.push_back({int32_t(samples.size()), int32_t(length), kHertzAtIdle * speed, loaded});
                for (std::size_t at = 0; at < length; at++) {
                    const float* const both = &sound[2 * ((i * cycle + at) % (sound.size() / 2))];
                    samples.push_back(int16_t(16'383 * std::clamp(both[0] + both[1], -2.f, 2.f)));
                }
            }
        }

    engine::Bytes file;
    for (const char letter : {'E', 'G', 'B', '2'}) Write(file, letter);
    for (const std::size_t number : {std::size_t(kRate), cycles.size(), samples.size()}) Write(file, int32_t(number));
    for (const Cycle& cycle : cycles) Write(file, cycle);
    for (const int16_t sample : samples) Write(file, sample);
    return file;
}

const engine::Maker cycles{".cycles", 2, [](const Node& recipe, std::string_view path) -> MadeFiles {
                               return {{std::string(path) + ".bank", CyclesOf(ReadMotor(recipe))}};
                           }};

}  // namespace
}  // namespace game::make
