#pragma once

#include <string>
#include <vector>

#include "engine/core/date_time.h"

namespace game {

// What can be said of a career without opening it. Any two can be compared, wherever they lie and whoever wrote them.
//
// A copy of a career may go only if one that stays has gone on from it, or if its own player deletes it. So whoever writes one over
// another asks HasGoneOnFrom first: on this machine, `careers.cpp` and `saves_here.cpp`; with the account, `saves.js` of the backend.
struct SavedCareer {
    int cash = 0, trucks = 0;  // trucks that were bought
    engine::DateTime played;   // when something was won, bought or driven last, by the clock of that machine
    std::string state;         // a digest of all that was won, bought, driven and customised. Empty: nothing is known of it
    std::string olderState;    // the same career, as older versions of the game noted it
    std::vector<std::string> past;  // the states in which copies of it were made, the last one at the end

    static constexpr int kCashAtFirst = 165'000;
    bool IsPlayed() const { return trucks > 0 || cash > kCashAtFirst; }
    // Whoever has this career has all of the other, or has used it up. No clock is asked, and no machine.
    bool HasGoneOnFrom(const SavedCareer& other) const;
};

}  // namespace game
