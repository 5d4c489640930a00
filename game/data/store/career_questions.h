#pragma once

#include <optional>
#include <string>

#include "engine/core/bytes.h"
#include "engine/core/task.h"
#include "game/data/store/career_facts.h"

// What players are asked about their careers: when an account is new to this machine, and when theirs has gone on elsewhere.
namespace game::CareerQuestions {

std::string Describe(const SavedCareer&);  // in a line: cash, trucks, and the day

// With which career does the account that has just signed in go on? It has none here yet.
struct First {
    std::optional<engine::Bytes> fromAccount = {};    // the latest that it has elsewhere
    bool isOpenOne = false;                           // a copy of the one that is open. Neither: they begin anew
    bool isTheirs = false;                            // the one that is open, as they say
    std::optional<Database::CareerFacts> other = {};  // the account's, if they saw it and chose the open one
};
engine::Task<First> AskForFirst(std::string ownerOfOpen);  // throws when the account's saved games can't be had, and
                                                           // Cancelled if the player puts the question away

// The player's career has gone on on another machine, or here with another account of theirs: do they go on with that? They are
// asked once for each time that it has gone on. True: the career is another one now.
engine::Task<bool> OfferNewer();

}  // namespace game::CareerQuestions
