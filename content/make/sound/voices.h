#pragma once

#include "content/make/sound/synth.h"
#include "engine/core/maths.h"

// The kinds of sound that a recipe can ask for, one file each.
namespace game::make {

// A motor with an exhaust on either side. With eight cylinders the banks fire unevenly, as on an engine with a cross-plane
// shaft, and each ear is nearer to one of them: that is the burble.
struct Motor {
    float idle = 1040;  // turns a minute
    int cylinders = 8;
    engine::Vec2 pipes{1.55f, 1.67f};  // metres
    float chest = 0.4f;                // how much the body of the horn hums along
    float lope = 0.6f;                 // how much it staggers at idle: 0 to 1
    float rough = 0.25f;               // how much one stroke differs from the next
    float knock = 0;                   // how loud fuel knocks that burns by itself
    float blower = 1;                  // how loud the supercharger whines
    int seed = 3;
};

// How the engine runs while it is recorded: speed, as a multiple of idle, and load go from the first value to the second.
struct MotorRun {
    engine::Vec2 speed{1, 1}, load{0.1f, 0.1f};
    float seconds = 4;
    float reached = 1;  // share of the time after which the second speed is reached, and kept

    bool Loops() const { return speed.x == speed.y; }  // then it is a loop of whole turns without a seam
};
Samples Play(const Motor&, const MotorRun&);  // two channels: left and right in turn

// Something that is struck: a thud, tones that ring, and pieces that fall. All but the tones 0 to 1.
struct Struck {
    float size = 0.5f, hard = 0.5f, ring = 0.3f, debris = 0.2f;
    int tones = 14, seed = 1;
    float blow = 0;  // hertz of a blow that one feels more than hears; 0: none
};
Samples Play(const Struck&);

// Notes one after the other, as on small bars of metal: what menus sound like.
struct Chime {
    std::vector<float> notes{880};  // hertz
    float step = 0.08f, seconds = 0.5f;
    float attack = 0.001f, ring = 0.08f;  // seconds in which a note swells, and dies down to a third
    float glide = 1;                      // the pitch at the end, as a multiple of that at the beginning
    float bright = 0.3f, noise = 0;       // 0 to 1
};
Samples Play(const Chime&);

// Horns that are blown together, by air or by lips.
struct Horn {
    std::vector<float> notes{440};  // hertz
    float seconds = 1;
    int blasts = 1;       // all but the last are short
    float glide = 1;      // the pitch at the end, as a multiple of that at the beginning
    float bright = 3000;  // hertz above which it is dull
};
Samples Play(const Horn&);

// Wheels on ground, or tyres that slide: many small grains, as a loop.
struct Ground {
    float seconds = 2;
    float low = 80, high = 2400;                 // hertz between which it lies
    float grains = 900;                          // a second
    float grain = 0.004f;                        // seconds that one grain lasts
    float rumble = 0.5f, hiss = 0.2f, tone = 0;  // tone: a squeal at that frequency
    int seed = 1;
};
Samples Play(const Ground&);

// Many people at once, as a loop. Excitement raises and roughens their voices.
struct Crowd {
    float seconds = 4;
    int voices = 60;
    float excitement = 0.3f;
    bool cheers = false;  // no loop then: it swells, claps, whistles and dies away
    float shouts = 1;     // of a cheer: how loud the voices are beside the hands
    bool groans = false;  // no loop either: all at once, sinking
    int seed = 1;
};
Samples Play(const Crowd&);

}  // namespace game::make
