#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "game/replay/edit/replay_edit.h"

namespace game {

// A row of a league, a championship or a match.
struct ReplayStanding {
    std::string Name = {}, Truck = {};
    int Points = 0;
    bool IsPlayer = false;

    bool operator==(const ReplayStanding&) const = default;
    static void Describe(engine::Type<ReplayStanding>&);
};

struct ReplayHighlight {
    std::string Type = {};  // "air", "flip", "speed", "hit", "crush" or "wreck"
    float Time = 0, Duration = 0, Score = 0;
    int Truck = 0;  // -1: something of the level was crushed

    bool operator==(const ReplayHighlight&) const = default;
    static void Describe(engine::Type<ReplayHighlight>&);
};

// Who drove what, where, and how it went. JSON at the head of each replay file. What is not known is empty or 0.
struct ReplayMeta {
    std::string Id;          // 32 hex digits; that of its event for a show
    std::string CreatedUtc;  // ISO 8601
    std::string AppVersion;
    float Duration = 0;
    std::string GameMode;
    std::string LevelKind;  // "builtin" or "community"
    std::string LevelKey;   // the name of its scene, or the id of the published level
    std::string LevelName, LevelAuthor, PublishedLevelId, RevisionId;
    int LevelVersion = 0;
    std::string PlayerName;
    bool Online = false;
    float HighlightScore = 0;  // of the three best together
    int Score = 0, BestCombo = 0;
    float HighestJump = 0, BiggestDamage = 0;
    int Placement = 0, Racers = 0;
    float FinishTime = 0;
    bool Dnf = false;
    std::string LeagueLogoUrl, SeriesName;
    std::string EventId;  // of an event with several rounds
    int Round = 0;        // 0 is the qualifying
    std::string RoundName;
    std::vector<ReplayStanding> Standings;
    std::vector<ReplayHighlight> Highlights;  // by time
    ReplayEdit Edit;

    bool operator==(const ReplayMeta&) const = default;
    static void Describe(engine::Type<ReplayMeta>&);
};

ReplayMeta ReadMeta(std::string_view json);  // missing keys keep their defaults. Throws FormatError. Any thread
std::string NewReplayId();                   // any thread

}  // namespace game
