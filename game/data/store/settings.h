#pragma once

#include <optional>
#include <string_view>

#include "game/data/records/profile.h"

// The player's options and some counters, by number. Each uses one value of its record.
namespace game::Database {

// Missing numbers belonged to former settings. Old stores still contain them, so never use them again.
enum class SystemPropertyEnum {
    MusicVolume = 1,                      // valFloat, 0 to 1
    SoundVolume = 2,                      // valFloat, 0 to 1
    PreferredCamera = 3,                  // valInt
    SteeringMode = 6,                     // valInt
    ThrottleMode = 7,                     // valInt
    SteeringSensitivty = 8,               // valFloat, 0 to 1
    VibrationEnabled = 10,                // valBool
    Language = 17,                        // valString: the ISO code
    TruckFavorites = 19,                  // valString
    TotalPlaytime = 20,                   // valFloat, seconds
    MechanicalFailuresSinglePlayer = 24,  // valBool, like all other settings for mechanical failures
    Units = 25,                           // valInt
    MechanicalFailuresMultiplayer = 26,
    MechanicalFailuresChampionship = 27,
    MechanicalFailuresLeagues = 28,
    InvertRearSteer = 29,      // valBool
    MultiplayerMaxPing = 30,   // valInt, milliseconds
    MultiplayerRegion = 31,    // valString
    GhostMode = 32,            // valBool
    LeagueGhostMode = 33,      // valBool
    ReplayVoicesHeard = 34,    // valString: lines of commentary, each on a line
    ReplayCommentaryOff = 35,  // valBool
};

// The setting, or its default. Nothing while the store is closed: then the caller decides.
std::optional<SystemProperty> GetSystemProperty(SystemPropertyEnum);

void SetSystemProperty(SystemPropertyEnum, std::string_view valString);
void SetSystemProperty(SystemPropertyEnum, const char* valString);
void SetSystemProperty(SystemPropertyEnum, int valInt);
void SetSystemProperty(SystemPropertyEnum, float valFloat);
void SetSystemProperty(SystemPropertyEnum, bool valBool);

}  // namespace game::Database
