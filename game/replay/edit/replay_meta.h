#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "game/replay/edit/replay_edit.h"

namespace game {

// A row of a league, a championship or a match.
struct ReplayStanding {
    std::string name = {}, truck = {};
    int points = 0;
    bool isPlayer = false;

    bool operator==(const ReplayStanding&) const = default;
    static void Describe(engine::Type<ReplayStanding>&);
};

struct ReplayHighlight {
    std::string type = {};  // "air", "flip", "speed", "hit", "crush" or "wreck"
    float time = 0, duration = 0, score = 0;
    int truck = 0;  // -1: something of the level was crushed

    bool operator==(const ReplayHighlight&) const = default;
    static void Describe(engine::Type<ReplayHighlight>&);
};

// Facts about a recording: who drove what, where, and with what result. Stored as JSON at the beginning of each replay file.
// Unknown values are empty or 0.
struct ReplayMeta {
    std::string id;          // 32 hex digits; for a show, the id of its event
    std::string createdUtc;  // ISO 8601
    std::string appVersion;
    float duration = 0;
    std::string gameMode;
    std::string modeName;   // for modes that players wrote
    std::string levelKind;  // "builtin" or "community"
    std::string levelKey;   // the name of its scene, or the id of the published level
    std::string levelName, levelAuthor, publishedLevelId, revisionId;
    int levelVersion = 0;
    std::string playerName;
    bool online = false;
    float highlightScore = 0;  // the scores of the three best highlights together
    int score = 0, bestCombo = 0;
    float highestJump = 0, biggestDamage = 0;
    int placement = 0, racers = 0;
    float finishTime = 0;
    bool dnf = false;
    std::string leagueLogoUrl, seriesName;
    std::string eventId;  // only set for a round of an event
    int round = 0;        // 0 is the qualifying
    std::string roundName;
    std::vector<ReplayStanding> standings;
    std::vector<ReplayHighlight> highlights;  // sorted by time
    ReplayEdit edit;

    bool operator==(const ReplayMeta&) const = default;
    static void Describe(engine::Type<ReplayMeta>&);
};

ReplayMeta ReadMeta(std::string_view json);  // missing keys keep their defaults. Throws FormatError. Any thread
std::string NewReplayId();                   // any thread

}  // namespace game
