#pragma once

#include <string>
#include <string_view>

#include "engine/core/maths.h"

namespace game {

class TrickMachine;

enum class TrickPhase { None, PreActivated, Activated, Tricking, Count };

// Recognises one kind of trick. The machine asks it ten times a second. It goes from None over PreActivated and Activated
// to Tricking, and back to None when the pattern ends.
class Trick {
public:
    using Vec3 = engine::Vec3;

    Trick(std::string name, std::string statType) : name(std::move(name)), statType(std::move(statType)) {}
    virtual ~Trick() = default;

    virtual void Update(TrickMachine&) {}
    virtual void Shift(Vec3 by) { positionStarted += by; }  // the truck was put elsewhere: it hasn't driven or jumped there
    // The unit to show behind `stat`; empty if there is no `stat`, or it has a unit itself, as in "3x"
    std::string_view Unit() const;

    std::string name, stat, statType;  // what the player reads: "DRIFT", "23", "M"
    int index = 0;                     // index of the trick in the machine
    int id = 0;                        // new at each activation
    TrickPhase phase = TrickPhase::None;
    int updateCount = 0;  // times it has scored since it began
    float score = 0;      // the points of this trick alone; some tricks have a limit
    double timeStarted = 0, timeEnded = 0;
    Vec3 positionStarted, positionEnded;
    float longestJump = 0, highestJump = 0;

protected:
    // With `multi`, a trick that differs from the last one raises the multiplier.
    void ChangePhase(TrickMachine&, TrickPhase to, bool multi = true);

    bool Active() const { return phase != TrickPhase::None; }
    bool Lasts(float seconds) const;    // whether the trick has lasted this long
    void Begin(TrickMachine&);          // notes where the truck is, and goes on to PreActivated
    void End(TrickMachine&);            // ends the trick, and if it scored, notes where
    void EndJump(const TrickMachine&);  // notes where, how far it led and how high
    void SetDistanceStat(float metres);
    static void ReportBeyond(const TrickMachine&, float feet, float metres, const char* achievement);
    float Travelled(const TrickMachine&) const;  // metres over the ground since the trick began
};

// Whether game time has moved on by so many seconds since then.
bool Since(double then, float seconds);

// The same angle between -180 and 180.
inline float Folded(float degrees) { return engine::DeltaAngle(0, degrees); }

}  // namespace game
