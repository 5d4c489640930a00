#pragma once

#include <cstdint>
#include <limits>

#include "game/data/records/info.h"

namespace game::GameEntities {

// The player. A store holds one.
struct Profile : Info {
    std::string name;
    int cash_ = 0;
    int truck = 0;  // the selected one: OID of a catalogue truck or a livery truck
    int level = 0, championship = 0;
    std::string latestTruckSeenVersion = "0.0.0.0";  // trucks added since then are new to the player

    int cash() const { return cash_; }
    std::string Cash() const { return std::to_string(cash_); }
    void AddCash(int val);  // also negative; stops at the largest and the smallest number

    static void Describe(engine::Type<Profile>&);
};

// One setting, identified by a number. Each uses only one of the values.
struct SystemProperty : Info {
    int type = 0;
    std::string valString;
    int valInt = 0;
    float valFloat = 0;
    bool valBool = false;

    std::string UniqueKey() const { return std::to_string(type); }

    static void Describe(engine::Type<SystemProperty>&);
};

// An event in the life of the save store, such as the loss of a damaged file.
struct SystemEvent : Info {
    std::string evt, details;
    int id = 0;
    float created = 0;  // seconds since the program started

    static void Describe(engine::Type<SystemEvent>&);
};

}  // namespace game::GameEntities
