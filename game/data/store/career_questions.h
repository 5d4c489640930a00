#pragma once

#include <optional>
#include <string>

#include "engine/core/bytes.h"
#include "engine/core/task.h"
#include "game/data/store/career_facts.h"

// Questions for players about their careers: when an account is new to this machine, and when their career has gone on
// elsewhere.
namespace game::CareerQuestions {

std::string Describe(const SavedCareer&);  // in a line: cash, trucks, and the day

// Asks with which career a player goes on when their account is new to this machine.
struct First {
    std::optional<engine::Bytes> fromAccount = {};  // go on with this saved game of the account's
    bool isOpenOne = false;  // go on with a copy of the open career. If neither is set, begin a new one
    bool isTheirs = false;   // the player says that the open career is theirs
    bool isOthers = false;   // they say that it is somebody else's
    std::optional<Database::CareerFacts> other = {};  // the account's, if they saw it and chose the open one
};
engine::Task<First> AskForFirst(std::string ownerOfOpen);  // throws when the account's saved games can't be had, and
                                                           // Cancelled if the player puts the question away

// Called when the player's career has gone on on another machine, or here with another of their accounts: asks whether they
// want to go on with that one. They are asked once each time. True: another career is open now.
engine::Task<bool> OfferNewer();

}  // namespace game::CareerQuestions
