#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/time.h"
#include "game/driving/tricks/trick.h"

namespace engine {
class Collider;
}

namespace game {

class TruckRoot;
class TrickDamage;
class Wheel;

// How a level feeds the flame that buys overtime.
struct Flame {
    float multiplierFlame = 0.035f;  // added to the flame whenever the driver changes to another trick
    float decreaseFlame = 0.002f;    // share that the flame loses in twelve seconds
};

// Watches how a truck moves, recognises its tricks, and scores them as a combo: points times the number of different
// tricks. A combo is banked once the truck has been quiet for a while and stands, and lost on its roof.
// Source files: trick_machine.cpp (state and score), flips, spins, wheelies, ground_tricks and air_tricks (what counts).
class TrickMachine {
public:
    using Vec3 = engine::Vec3;

    TrickMachine(TruckRoot&, float updateInterval, const Flame& = {});
    ~TrickMachine();

    TruckRoot& player;
    const float updateInterval;  // seconds between fast updates
    std::vector<std::unique_ptr<Trick>> tricks;
    TrickDamage& damage;

    // ---- What the truck does ----
    bool onGroundFL = false, onGroundFR = false, onGroundRL = false, onGroundRR = false;
    int onGroundWheels = 0;
    bool onGroundBody = false;  // false while all four wheels are on the ground
    bool allWheelsOffGround = false;
    double onGroundFrontWheels = 0, onGroundRearWheels = 0;  // when both were last down
    double inAirFrontWheels = 0, inAirRearWheels = 0;        // when both were last up
    double onGroundBodyTime = 0;                             // when the body was last clear of the ground
    double offGroundBodyOn = 0, allWheelsLastAirTime = 0;
    // playerAngularVelocity is about the truck's own axes: x below 0 raises the nose
    Vec3 playerPosition, playerAngularVelocity;
    Vec3 tookOffAt;              // where the latest flight began
    float flightHeight = 0;      // how many metres above that the truck has flown
    float Speed() const;         // m/s
    float ForwardSpeed() const;  // below 0: backwards
    float GroundSpeed() const;   // speed over the ground, also while the truck turns over its nose or tail
    bool TooSlowOrLow() const;   // true: too slow or too low for any trick to score

    // ---- The score ----
    int score = 0, multiplier = 0;  // score and multiplier of the running combo
    int total = 0;                  // points that are banked
    int stuckTricks = 0;            // number of combos that were banked
    int bestComboScore = 0;
    uint8_t bestMultiplier = 0;
    float biggestDamage = 0, longestJump = 0, highestJump = 0;
    float overtimeFuel = 0, overtimeGained = 0;  // overtimeFuel: 0 to 1.3; above 0.95 the run goes on beyond its time
    bool isOvertime = false, overTimeAllowed = true, allowNewTricks = true;
    bool overtimeStays = false;  // overtime lasts until StopOvertime, even when its fuel is gone

    // ---- Events ----
    // the phase before, the phase after, and whether the trick begins
    engine::Event<TruckRoot&, Trick&, TrickPhase, TrickPhase, bool> onChangedPhase;
    engine::Event<TruckRoot&, Trick&, float> onTricking;  // with the points that are added now
    engine::Event<int, int> onStuck;                      // multiplier, score
    engine::Event<> onCancel, overtime, endOvertime;

    void Enable() { isEnabled_ = true; }
    void Disable() { isEnabled_ = false; }
    bool IsEnabled() const { return isEnabled_; }
    void CancelTrick();   // ends the combo without banking it
    void StickTrick();    // banks the combo now, if there is one. Tricks that are still going on begin a new one
    void AddPoints(int);  // adds to the total, independently of the combo
    void StopOvertime();
    // call it when the truck was put into the air, and didn't jump
    void WaitForGround() { droppedAt_ = engine::Time::Now(); }
    void Shift(Vec3 by) {  // call it when the truck was put elsewhere
        tookOffAt += by;
        for (const auto& trick : tricks) trick->Shift(by);
    }
    void CarryRunFrom(const TrickMachine& previous);  // takes over score and combos when the truck is built anew

    void ManualUpdate();      // call it every 0.2 s
    void ManualFastUpdate();  // call it every 0.1 s

    // ---- For the tricks ----
    void Tricking(Trick&, float points);
    void SetLastTrick();  // keeps the combo alive without points
    void TrickStarted(Trick&, bool multi);
    void Announce(Trick&, TrickPhase from, TrickPhase to);
    int NewTrickID() { return trickCount_++; }

private:
    bool Counts(const Trick&) const;
    struct Beginning {
        Trick* trick;
        TrickPhase from;
    };

    void RefreshPlayerState();
    void FollowFlight();
    float Up() const;  // where its top points: 1 is the sky, -1 the ground
    bool Lies() const;
    void WatchForLoss();
    void TellNext();
    void BankWhenQuiet();
    void FeedFlame();
    void BurnFuel();
    void GainFuel();
    void PayForLoss();

    const Flame flame_;
    bool isEnabled_ = false, flies_ = false;
    std::optional<double> droppedAt_;  // when the truck was put into the air; empty as soon as it stands
    double lastTrick_ = 0, lastWheelsDown_ = 0, lastTold_ = 0, burntUntil_ = engine::Time::Now();
    int trickCount_ = 0, startedTrick_ = 0, fedBy_ = 0, bestBanked_ = 0;
    float upsideDownTime_ = 0;
    double lastUpsideDown_ = 0, lastUpsideDownEval_ = -1;
    std::deque<Beginning> waiting_;  // tricks whose beginning hasn't been reported yet
    std::vector<int> feed_;          // tricks that began, went on or ended, and have not yet fed the flame
};

// Knows which truck a collider belongs to.
struct TrickMachineOwner {
    static void Add(const engine::Collider&, TrickMachine&);
    static void Remove(const engine::Collider&);
    static TrickMachine* Find(const engine::Collider&);
};

}  // namespace game
