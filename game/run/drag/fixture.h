#pragma once

#include <array>
#include <deque>
#include <limits>
#include <optional>
#include <vector>

#include "game/data/records/results.h"

namespace game {

struct TruckAsset;

using Splits = std::array<float, 3>;  // seconds from gate to gate
inline float Total(const Splits& splits) { return splits[0] + splits[1] + splits[2]; }

// The draw and the book of results of a knockout event: a qualifying of 8 to 12, then rounds of eight, four and two. It races
// nothing itself:
//     while (const auto pair = fixture.GetPair()) fixture.SetPair(RunOf(pair->one), RunOf(pair->two));
class Fixture {
public:
    using DragResult = GameEntities::DragResult;
    using FixtureRoundType = GameEntities::FixtureRoundType;
    enum class FixtureEvent {
        NextPair,
        NextRound,
        DidNotQualify,
        KnockedOut,
        Finished
    };  // DidNotQualify and KnockedOut never occur

    struct Entrant {
        int truck = -1;
        bool humanControlled = false;
    };
    struct Pair {
        Entrant one, two;  // if the player is one of them, they are `one`
    };
    struct Run {
        Entrant entrant;
        Splits splits{};
        int score = 0;
        float reactionTime = 0;
        bool finished = true;  // false: the times are only used for ranking, and never become a best time
    };

    // The opponents, then the player. To make them an even number the last opponent may be dropped, also from the list.
    static std::vector<Entrant> CreateEntrants(std::vector<TruckAsset*>& opponents, const TruckAsset& player);

    // Without qualifying, there must be exactly eight entrants. Level 0 stands for any player's level, whose times are not
    // stored in the save.
    Fixture(std::vector<Entrant>, int level, int championship, bool qualifiersEnabled);

    std::optional<Pair> GetPair();  // takes the next pair from the queue. Nothing: the event is over
    FixtureEvent SetPair(const Run& one,
                         const Run& two);  // and stores a time of the player's in the save. A tie goes to `two`

    void KeepTimeOfLost(const Run& player, const Run& other);  // stores only the time, since the player may repeat the race

    FixtureRoundType Round() const { return roundType_; }
    // Those who still have to race; in the end only the winner
    const std::deque<Entrant>& RoundEntrants() const { return roundEntrants_; }
    bool NextRoundContains(int truck) const;
    int FindOverallPosition(int truck) const;           // 1 is the first; 12 while the place isn't decided
    const DragResult* FindBestResult(int truck) const;  // the best of its finished runs; nullptr: there is none

    bool isDragRace = true;  // false: times are stored as those of races side by side
    GameEntities::DragResults results;
    std::vector<DragResult> dragResults;  // of the latest round, pair by pair; of a closed qualifying, the fastest first
    int fastestDrag = 0, longestLead = 0, biggestScore = 0;  // trucks that have won these awards

private:
    DragResult ResultOf(const Run&, const Run& other, bool leads) const;
    void Record(const Run&, const Run& other, bool leads);
    void KeepTime(const DragResult&);
    void RoundPositions();
    void SetEntrants();

    FixtureRoundType roundType_;
    std::deque<Entrant> roundEntrants_;
    std::vector<DragResult> finishedRuns_;
    float fastestDrag_ = std::numeric_limits<float>::max(), longestLead_ = 0;
    int biggestScore_ = 0, recorded_ = 0;
};

}  // namespace game
