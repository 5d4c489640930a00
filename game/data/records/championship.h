#pragma once

#include <array>
#include <vector>

#include "game/data/records/info.h"

namespace game::GameEntities {

// ---- Entries of the catalogue, which are never stored

enum class EventInfoType { Drag, Freestyle, SideBySide };

struct EventInfo : Info {
    int championship = 0, level = 0;
    EventInfoType type = EventInfoType::Drag;
};

struct ChampionshipInfo : Info {
    std::string championshipName, logo;
    std::array<int, 12> points{}, positionEarnings{};  // by place: points for the championship, and cash

    static inline const ChampionshipInfo* current = nullptr;  // the championship that is being played
    static int CurrentOID() { return current ? current->oid : 0; }
};

// ---- Records of the player, which the save store keeps

// The player's way through one championship.
struct ChampionshipResults : Info {
    int nextEvent = 0;
    engine::DateTime started, finished;  // the largest date there is: not finished
    int championship = 0;
    int truck = 0;                   // OID of the player's truck
    std::vector<int> eventTrophies;  // by event: 3 for the first place, 2, 1, 0 for none

    explicit ChampionshipResults(int championship = 0);
    bool IsFinished() const { return finished != engine::DateTime::Largest(); }
    static void Describe(engine::Type<ChampionshipResults>&);
};

struct ChampionshipEntrant : Info {
    int results = 0;  // OID of the championship run
    int truck = 0, points = 0;
    int lastPlace = 0;  // place in the latest event; of two with equal points, the one with the better place is ahead
    bool isPlayer = false;
    float difficulty = 0, prevDifficulty = 0;  // how well the AI drives

    ChampionshipEntrant() = default;
    ChampionshipEntrant(int championshipResults, int truck) : results(championshipResults), truck(truck) {}
    static void Describe(engine::Type<ChampionshipEntrant>&);
};

// The best that the player ever did in a championship.
struct ChampionshipProgress : Info {
    int championship = 0;
    std::vector<int> events;  // trophies by event, as in ChampionshipResults

    explicit ChampionshipProgress(int eventCount = 0) : events(eventCount) {}
    static void Describe(engine::Type<ChampionshipProgress>&);
};

}  // namespace game::GameEntities
