#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "engine/core/event.h"
#include "game/driving/tricks/trick.h"

namespace engine {
class Collider;
}

namespace game {

class CarController;
class TrickDamage;
class Wheel;

// How a level feeds the flame that buys overtime.
struct Flame {
    float multiplier_flame = 0.035f;  // for each different trick
    float decrease_flame = 0.002f;    // share lost a second
};

// Watches how a truck moves, recognises its tricks, and scores them as a combo: points times the number of different
// tricks. A combo is banked once the truck has been quiet for a while, and lost on its roof.
// Source files: trick_machine.cpp (state and score), flips, spins, wheelies, ground_tricks and air_tricks (what counts).
class TrickMachine {
public:
    using Vec3 = engine::Vec3;

    TrickMachine(CarController&, float updateInterval, const Flame& = {});
    ~TrickMachine();

    CarController& Player;
    const float UpdateInterval;  // seconds between fast updates
    std::vector<std::unique_ptr<Trick>> Tricks;
    TrickDamage& Damage;

    // ---- What the truck does ----
    bool OnGroundFL = false, OnGroundFR = false, OnGroundRL = false, OnGroundRR = false;
    int OnGroundWheels = 0;
    bool OnGroundBody = false;  // never while all four wheels are
    bool AllWheelsOffGround = false;
    double OnGroundFrontWheels = 0, OnGroundRearWheels = 0;  // when both were last down
    double InAirFrontWheels = 0, InAirRearWheels = 0;        // when both were last up
    double OnGroundBodyTime = 0;                             // when the body was last clear of the ground
    double OffGroundBodyOn = 0, AllWheelsLastAirTime = 0;
    Vec3 PlayerPosition, PlayerAngularVelocity;  // the second about its own axes: x below 0 raises the nose
    float Speed() const;                         // m/s
    float ForwardSpeed() const;                  // below 0: backwards
    bool TooSlowOrLow() const;                   // nothing scores then

    // ---- The score ----
    int Score = 0, Multiplier = 0;  // of the running combo
    int Total = 0;                  // banked
    int StuckTricks = 0;            // combos banked
    int BestComboScore = 0;
    uint8_t BestMultiplier = 0;
    float BiggestDamage = 0, LongestJump = 0, HighestJump = 0;
    float OvertimeFuel = 0, OvertimeGained = 0;  // 0 to 1.3; above 0.95 the run goes on beyond its time
    bool IsOvertime = false, OverTimeAllowed = true, AllowNewTricks = true;

    // ---- Events ----
    engine::Event<CarController&, Trick&, TrickPhase, TrickPhase, bool> OnChangedPhase;  // from, to, raises the multiplier
    engine::Event<CarController&, Trick&, float> OnTricking;                             // points that come now
    engine::Event<int, int> OnStuck;                                                     // multiplier, score
    engine::Event<> OnCancel, Overtime, EndOvertime;

    void Enable() { isEnabled = true; }
    void Disable() { isEnabled = false; }
    bool IsEnabled() const { return isEnabled; }
    void CancelTrick();  // the combo is lost
    void StickTrick();   // banks it now, and lets it run on
    void StopOvertime();
    void CarryRunFrom(const TrickMachine& previous);  // on a truck that was built anew

    void ManualUpdate();      // every 0.2 s
    void ManualFastUpdate();  // every 0.1 s

    // ---- For the tricks ----
    void Tricking(Trick&, float points);
    void SetLastTrick();  // keeps the combo alive without points
    void TrickStarted(Trick&, bool multi);
    void Announce(Trick&, TrickPhase from, TrickPhase to);
    int NewTrickID() { return trickCount++; }

private:
    struct PhaseChange {
        Trick* trick;
        TrickPhase from, to;
        bool multi;
    };

    void RefreshPlayerState();
    void WatchForLoss();
    void AnnounceNext();
    void BankWhenQuiet();
    void BurnFuel();
    void GainFuel();
    void Bank();

    const Flame flame;
    bool isEnabled = false;
    double lastTrick = 0, lastWheelsDown = 0, lastActivate = 0;
    int trickCount = 0, previousTrick = 0, bestBanked = 0;
    float upsideDownTime = 0;
    double lastUpsideDownCharge = 0, lastUpsideDownEval = -1;
    std::deque<PhaseChange> phaseChange;
};

// Whose truck a collider belongs to.
struct TrickMachineOwner {
    static void Add(const engine::Collider&, TrickMachine&);
    static void Remove(const engine::Collider&);
    static TrickMachine* Find(const engine::Collider&);
};

}  // namespace game
