#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/date_time.h"
#include "game/data/records/info.h"
#include "game/data/store/record_store.h"
#include "game/framework/platform/saved_career.h"

namespace game::Database {

// Says whose career this is, and from which earlier states it has come. Each career has one such record. Older careers have
// none, and belong to the machine.
struct CareerOwner : Info {
    std::string owner;  // an owner's name as in Ownership
    // The player's accounts at other servers, and kMachine if they began without an account
    std::vector<std::string> accounts;
    std::vector<std::string> states;    // see Lineage::past
    std::vector<std::string> declined;  // states of other careers, with which its player didn't want to go on
    engine::DateTime played;            // when the last of `states` was noted

    static void Describe(engine::Type<CareerOwner>&);
};

// Facts by which players recognise a career, and by which the game knows which of two careers has gone on from the other.
struct CareerFacts : SavedCareer {
    CareerOwner owner;

    bool HasDeclined(const SavedCareer&) const;
};
CareerFacts FactsOf(RecordStore&);  // the store must hold a player

std::optional<CareerOwner> OwnerIn(RecordStore&);
void Put(RecordStore&, CareerOwner);  // replaces the store's owner
// Notes the present state of the store, if it is new. Call it before each copy, so that later states are known to have come
// from this one.
CareerFacts NoteState(RecordStore&, const std::string& owner);
void Decline(CareerOwner&, const SavedCareer& other);  // doesn't offer the career again until it has changed

}  // namespace game::Database
