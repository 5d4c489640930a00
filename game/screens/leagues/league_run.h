#pragma once

#include <memory>
#include <string>
#include <vector>

#include "game/framework/localization/language_key.h"
#include "game/online/levels/leagues/level_group.h"

namespace game {

// An event of a league, as it is played: what the end of the run must know, and what comes next.
struct LeagueRun {
    struct Event {
        std::shared_ptr<Revision> revision;
        std::string mode;     // tag of the game mode
        int place = 0;        // the level's number on the server. Levels before it may have been deleted
        bool isHeld = false;  // the league stays with this revision, whatever is published later

        std::shared_ptr<PublishedLevel> Level() const;  // null: the level doesn't exist any more
    };
    static std::vector<Event> EventsOf(const engine::Parse::Map& league);  // takes the league's record from the server

    std::shared_ptr<LevelGroup> league;
    std::vector<Event> events;
    int index = 0;
    bool unlocksNextLevel = false;  // the player has come as far as this level, so a success opens the next
    LanguageKey courses = {};       // the league's name if its levels are driven for stars; empty for all others
    // The league's maker tests it: nothing is sent to the server, and the editor opens again afterwards
    bool isTest = false;

    bool IsCourse() const { return courses.HasKey(); }
    const Event& Current() const { return events.at(std::size_t(index)); }
    const Event* Next() const;  // the next whose level is still there. nullptr: none, or the player may not go there yet
    std::shared_ptr<const LeagueRun> AtNext() const;
};

}  // namespace game
