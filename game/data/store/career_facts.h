#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/date_time.h"
#include "game/data/records/info.h"
#include "game/data/store/record_store.h"

namespace game::Database {

// In each career: whose it is, and what it goes on from. Older ones have none, and belong to the machine.
struct CareerOwner : Info {
    std::string owner;                  // as Ownership names them
    std::vector<std::string> accounts;  // the same player's at other servers, and kMachine if they began without one
    // Of this career when copies were made, and of careers that its player has turned down.
    std::vector<std::string> states;

    static void Describe(engine::Type<CareerOwner>&);
};

// By which a player knows a career again, and the game knows which of two has gone on.
struct CareerFacts {
    int cash = 0, trucks = 0;
    engine::DateTime played;  // when it was saved last, by the clock of that machine
    std::string state;        // changes whenever something is won, bought or driven
    CareerOwner owner;

    bool IsPlayed() const { return trucks > 0; }
    bool Knows(const CareerFacts& other) const;  // this career went on from the other, or is as far. No clock is asked
};
CareerFacts FactsOf(RecordStore&);  // the store must hold a player

std::optional<CareerOwner> OwnerIn(RecordStore&);
void Put(RecordStore&, CareerOwner);              // replaces the store's owner
void TurnDown(CareerOwner&, const CareerFacts&);  // the career isn't offered again until it has gone on

}  // namespace game::Database
