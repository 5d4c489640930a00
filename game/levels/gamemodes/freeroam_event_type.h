#pragma once

#include <span>
#include <string_view>

// The kinds of events in free roam, as levels and records name them.
namespace game {

// The numbers must not change.
enum class FreeroamEventType {
    None,
    BestScore2Min = 1,
    HighestJump2Min = 2,
    LongestJump2Min = 3,
    LongestCombo2Min = 4,
    DestructionDerby = 5,
    SumoRing = 6,
    KingOfTheHill = 7,
    CollectKRB = 9,
    ReachAPoint = 10,
    CheckpointRace = 11,
    Tag = 12,
    PropHunt = 13,
    TrickScoreFrenzy = 15,
    HotZoneTricks = 16,
    BoostGateRush = 18,
    CaptureTheFlag = 20,
    FireworkShootout = 21,
    MoneyDropFrenzy = 23,
    FollowTheLeader = 24,
    BombHotPotato = 26,
    MusicalTrucks = 27,
    GhoulTag = 28,
    PinataSmash = 29
};

struct FreeroamEventNames {
    FreeroamEventType type;
    std::string_view member;  // "BestScore2Min": in paths, texts and records
    std::string_view name;    // "Judge's Call": in levels

    static std::span<const FreeroamEventNames> All();  // in the order of menus
};

}  // namespace game
