#pragma once

#include "engine/core/date_time.h"
#include "game/framework/util/lineage.h"

namespace game {

// Facts about a career that can be read without opening it. Any two careers can be compared, wherever they are stored.
//
// A copy of a career may only be deleted if a remaining one has gone on from it, or if its player deletes it. So code that
// replaces one copy with another calls HasGoneOnFrom first: on this machine, `careers.cpp` and `saves_here.cpp`; in the
// account, `saves.js` of the backend.
struct SavedCareer : Lineage {  // its state is a digest of all that was won, bought, driven and customised
    int cash = 0, trucks = 0;   // trucks that were bought
    engine::DateTime played;    // when something was last won, bought or driven, by the clock of the machine
    std::string olderState;     // the digest that older versions of the game would have made of the same career

    // Whether there is anything that its player could miss. Cash and bought trucks don't tell: a player may drive painted
    // trucks only, come in last, and have spent all on arenas.
    bool IsPlayed() const { return !state.empty() && state != kStateAtFirst; }
    static constexpr const char* kStateAtFirst = "54612bf4d440850f";  // the digest of a career that has just begun
    // Whether this career began as the other one and went on from there, so that nothing is lost if it replaces the other.
    bool HasGoneOnFrom(const SavedCareer& other) const { return Knows(other.state) || Knows(other.olderState); }
};

}  // namespace game
