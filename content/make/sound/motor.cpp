#include <algorithm>
#include <cmath>
#include <utility>

#include "content/make/noise.h"
#include "content/make/sound/voices.h"

namespace game::make {
namespace {

// Fast at first. The game reckons with this curve, see motor.cpp in the folder above.
float Speed(Vec2 range, float share) {
    const float way = 1 - std::pow(1 - Clamp01(share), 1.3f);
    return range.x * std::pow(range.y / range.x, way);
}
float Load(Vec2 range, float share) { return range.x + (range.y - range.x) * Clamp01(share); }

// The air pressure behind one bank of cylinders: each stroke swells, dies away and may reach into the next.
class Strokes {
public:
    void Fire(float strength) { swelling_ += strength, dying_ += strength; }
    float operator()(float swells, float dies) {  // seconds
        swelling_ *= std::exp(-1 / (swells * kRate));
        dying_ *= std::exp(-1 / (dies * kRate));
        return dying_ - swelling_;
    }

private:
    float swelling_ = 0, dying_ = 0;
};

// Resonates at one pitch, like a pipe.
class Ringing {
public:
    Ringing(float hertz, float damping) : step_(2 * std::sin(kTurn / 2 * hertz / kRate)), damping_(damping) {}
    float operator()(float x) {
        low_ += step_ * band_;
        band_ += step_ * (x - low_ - damping_ * band_);
        return damping_ * band_;
    }

private:
    float step_, damping_, low_ = 0, band_ = 0;
};

// The sound of both exhausts at one ear.
class Ear {
public:
    explicit Ear(float chest) : chest_(kHertz, 1), loudChest_(chest) {}
    float operator()(float near, float far, float load) {
        float y = 1.1f * near + 0.9f * far;
        y += loudChest_ * chest_(y);
        y = std::tanh(y * (0.93f + 0.6f * load));  // lopsided strokes leave it off centre
        return again_(muffled_(y - rumble_(y)));
    }

private:
    static constexpr float kHertz = 65;
    Ringing chest_;
    float loudChest_;
    LowPass rumble_{50}, muffled_{4000}, again_{3000};
};

// The blower's teeth, which sing once and twice for each that passes. It blows unevenly, or it would whistle.
class Blower {
public:
    float operator()(double turned, float noise) {
        const float strength = 0.2f + 40 * flutter_(noise);
        const float once = std::sin(kTurn * float(std::fmod(turned * kTeeth, 1)));
        const float twice = std::sin(kTurn * float(std::fmod(turned * 2 * kTeeth, 1)));
        return strength * (0.02f * once + 0.012f * twice);
    }

private:
    static constexpr int kTeeth = 22;  // teeth that pass in two turns of the shaft
    LowPass flutter_{25};
};

// One bank of cylinders with its pipe.
class Exhaust {
public:
    Exhaust(float metres, float knock) : pipe_(metres, 0.2f, 3000), knocks_(1700, 0.35f), loudKnock_(knock) {}
    void Fire(float strength) { strokes_.Fire(strength), flow_.Fire(strength), struck_ = 1; }
    float operator()(float dies, float load, float noise) {
        constexpr float kSwells = 0.0004f;  // seconds
        const float stroke = strokes_(kSwells, dies), flow = flow_(3 * kSwells, 1.5f * dies);
        const float knock = loudKnock_ * knocks_(std::exchange(struck_, 0));
        return pipe_(0.57f * stroke + 0.3f * (0.53f + 0.43f * load) * flow * (noise - deep_(noise)) + knock);
    }

private:
    Strokes strokes_, flow_;  // `flow_`: the gas that flows out and hisses, for longer than the stroke lasts
    Pipe pipe_;
    LowPass deep_{216};
    Ringing knocks_;
    float loudKnock_, struck_ = 0;
};

}  // namespace

Samples Play(const Motor& motor, const MotorRun& run) {
    const float turns = run.speed.x * motor.idle / 120;  // cycles a second; in each, the shaft turns twice
    const float seconds = run.Loops() ? 2 * std::round(turns * run.seconds / 2) / turns : run.seconds;
    Samples sound(2 * std::size_t(std::lround(seconds * kRate)));

    Exhaust exhausts[] = {{motor.pipes.x, motor.knock}, {motor.pipes.y, motor.knock}};
    Ear ears[] = {Ear(motor.chest), Ear(motor.chest)};
    LowPass air(140);
    Blower blower;
    // A loop is played twice, and the second pass kept: so its echoes run over the seam.
    for (int pass = run.Loops() ? 0 : 1; pass < 2; pass++) {
        Hiss hiss(motor.seed), gusts(motor.seed + 1);
        double turned = 0;
        int fired = -1;
        for (std::size_t i = 0; i < sound.size(); i += 2) {
            const float share = float(i) / float(sound.size()) / run.reached;
            const float speed = Speed(run.speed, share) * motor.idle, load = Load(run.load, share);
            // An idling engine staggers: its speed swings once in every two turns of the shaft.
            const float staggers = motor.lope * (1 - load), rhythm = kTurn * float(std::fmod(turned / 2, 1));
            turned += speed / 120 / kRate * (1 + 0.015f * staggers * std::sin(rhythm));

            const double strokes = turned * motor.cylinders;
            if (const int stroke = int(strokes); stroke != fired) {
                fired = stroke;
                const int cylinder = stroke % motor.cylinders, turn = stroke / motor.cylinders % 97;
                const float calm = Clamp01(1.3f * load);
                const float own = 1 + 1.2f * (Dice(cylinder, 11, motor.seed) - 0.5f) * (1.3f - 0.4f * calm);
                const float luck = 1 + 2 * motor.rough * (Dice(turn, cylinder, motor.seed) - 0.5f) * (1.4f - calm);
                const float lope = 1 - 0.5f * staggers * (0.5f + 0.5f * std::cos(rhythm + 1));
                const float strength = (0.3f + 0.7f * load) * own * luck * lope;
                if (motor.cylinders == 8) exhausts[0b01101001 >> cylinder & 1].Fire(strength);
                else
                    for (Exhaust& exhaust : exhausts) exhaust.Fire(0.6f * strength);
            }

            const float dies = 0.0006f + 0.2f * 120 / speed / float(motor.cylinders);
            const float left = exhausts[0](dies, load, hiss()), right = 0.75f * exhausts[1](dies, load, hiss());
            const float suck = std::pow(std::sin(kTurn / 2 * float(strokes - std::floor(strokes))), 2.f);
            const float intake = 6.2f * motor.chest * load * air(hiss()) * (0.3f + 0.7f * suck);
            const float whine = motor.blower * load * blower(turned, gusts());
            sound[i] = ears[0](left, right, load) + intake + whine;
            sound[i + 1] = ears[1](right, left, load) + intake + whine;
        }
    }
    return sound;
}

}  // namespace game::make
