#pragma once

#include "game/data/records/info.h"

// Requests of an account that the server hasn't answered yet.
namespace game::GameEntities {

// A run in a league that the server has not judged yet.
struct KeptLeagueRun : Info {
    std::string id, user, league, leagueName, level, mode, livery;
    std::string replay;  // in the library of this machine. Empty: there is none
    int index = 0, score = 0, horsepower = 0, truck = 0, combo = 0;
    bool forfeited = false;
    double season = -1;  // start of that season, in ms since 1970. Below 0: not known
    int periodDays = 0;  // of the league's seasons
    double anchor = 0;   // date from which the league's seasons are counted, in seconds since 1970; 0: there is none

    std::string UniqueKey() const { return id; }
    static void Describe(engine::Type<KeptLeagueRun>&);
};

// A score on a published level, or a record in an event of free roam.
struct KeptScore : Info {
    std::string id, user;
    std::string level;  // empty: free roam
    std::string mode;   // the level's board, such as "Freestyle", or the kind of event
    std::string livery;
    std::string replay;  // in the library of this machine. Empty: there is none
    int score = 0, horsepower = 0, truck = 0, combo = 0;
    double driven = 0;  // when the run ended, in seconds since 1970

    std::string UniqueKey() const { return id; }
    static void Describe(engine::Type<KeptScore>&);
};

// A league's prize that was claimed, but not paid yet.
struct OpenPrizeClaim : Info {
    std::string id, user, league, leagueName;
    double rotationStart = 0;  // ms since 1970; 0: not known
    int rotationDays = 0;

    std::string UniqueKey() const { return id; }
    static void Describe(engine::Type<OpenPrizeClaim>&);
};

}  // namespace game::GameEntities
