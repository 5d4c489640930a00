#pragma once

#include <span>
#include <string>
#include <vector>

#include "game/replay/director/footage.h"

// Moments of a run that are worth showing.
namespace game::directing {

enum class MomentKind { Jump, Impact, Wreck, Speed, Collision, Battle, Overtake, NearMiss, Trick };

struct Moment {
    MomentKind kind = MomentKind::Jump;
    float time = 0, duration = 0;
    float score = 0;
    float apexTime = 0, apexY = 0;  // this and the others up to `pitched` are only set for jumps
    float height = 0;               // above the take-off
    int flips = 0;
    float pitched = 0;  // degrees about the truck's own sideways axis; backwards is negative
    std::string trick = {};
    int truck = 0, other = -1;

    float End() const { return time + duration; }
    bool IsJump() const { return kind == MomentKind::Jump; }
    bool IsHit() const { return kind == MomentKind::Impact || kind == MomentKind::Wreck || kind == MomentKind::Collision; }
    int AirSize() const;  // 1: normal; 2: big; 3: huge

    // The moment is on screen from `Lead()` seconds before its time until the time `Tail()`.
    float Lead() const;
    float Tail() const;
    bool RepeatWorthy() const;
};

inline constexpr float kSlowImpactScore = 15;  // a hit that is worth a second look
inline constexpr float kLandingHold = 0.3f, kWreckImpactHold = 1;

void FindAir(const Footage&, int truck, std::vector<Moment>&);  // adds the truck's jumps

// By time. What happens between two trucks is looked for from start to end, all else in the whole recording.
std::vector<Moment> FindMoments(const Footage&, int focusTruck, float start, float end);

// Picks moments that fit on screen one after the other, sorted by time. Each truck's best moment comes first, then the best
// of the rest.
std::vector<Moment> PickMoments(std::vector<Moment> found);

// A bar of the music.
struct Bar {
    float time;    // of the recording
    float energy;  // 1: the song's loudest
};

// Of the best moments the one on the loudest music; nullptr: none has a score.
const Moment* Climax(std::span<const Moment>, std::span<const Bar>);

}  // namespace game::directing
