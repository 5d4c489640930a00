#pragma once

#include "game/run/scripts/match_host.h"

namespace game {

// The round loop: titles, countdowns, the timer, a result when it runs out, and the end after the last round. All its state
// lies in the host.
class ScriptMatch {
public:
    static constexpr int RoundCountdownSeconds = 3;
    static constexpr float RoundResultSeconds = 3, KnockOutBannerSeconds = 2;

    explicit ScriptMatch(IScriptedMatchHost& host) : host(host) {}

    void Play(int rounds, float roundTime);   // only the first call in a match counts
    void WinRound(Truck winner, int points);  // null: a draw
    void KnockOut(Truck, int pointsToAttacker);
    void ResetTrucks();  // if Play has been called, the round goes on after a countdown
    TruckList Alive() const;
    Truck LeaderOf(const TruckList&) const;  // the first of them if several are equal

    // Called by the host.
    void LoopGo();  // call it when a countdown is over
    void LoopTick();
    void LoopTimerEnded();
    void AdvanceLoop();

    IScriptedMatchHost& host;

private:
    bool IsLooping() const { return host.RoundTime() > 0; }
    void StartRound();
    // Null if several lead. Otherwise the first in the list, which is the host, would win at 0 to 0.
    Truck WinnerOf(const TruckList&) const;
};

// The functions that scripts call are declared in the registry only: see the Describe of each. Without a host they do
// nothing, and return nothing.
struct Match {
    static inline IScriptedMatchHost* host = nullptr;

    static void Describe(engine::Type<Match>&);
};

// A member of the host as a plain function, for the registry.
template <auto member, class... A> auto OnHost(A... arguments) {
    using Result = decltype((Match::host->*member)(arguments...));
    return Match::host ? (Match::host->*member)(arguments...) : Result();
}

struct Hud {
    static void Describe(engine::Type<Hud>&);
};

}  // namespace game
