#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/date_time.h"
#include "game/data/records/info.h"
#include "game/data/store/record_store.h"
#include "game/framework/platform/saved_career.h"

namespace game::Database {

// In each career: whose it is, and what it goes on from. Older ones have none, and belong to the machine.
struct CareerOwner : Info {
    std::string owner;                  // as Ownership names them
    std::vector<std::string> accounts;  // the same player's at other servers, and kMachine if they began without one
    std::vector<std::string> states;    // see SavedCareer::past
    std::vector<std::string> declined;  // states of other careers, with which its player didn't want to go on
    engine::DateTime played;            // when the last of `states` was noted

    static void Describe(engine::Type<CareerOwner>&);
};

// By which a player knows a career again, and the game knows which of two has gone on.
struct CareerFacts : SavedCareer {
    CareerOwner owner;

    bool HasDeclined(const SavedCareer&) const;
};
CareerFacts FactsOf(RecordStore&);  // the store must hold a player

std::optional<CareerOwner> OwnerIn(RecordStore&);
void Put(RecordStore&, CareerOwner);  // replaces the store's owner
// Notes the state that the store is in, if that is a new one. Before each copy, so that whatever comes later has gone on from that.
CareerFacts NoteState(RecordStore&, const std::string& owner);
void Decline(CareerOwner&, const SavedCareer& other);  // it isn't offered again until it has gone on

}  // namespace game::Database
