#pragma once

#include <vector>

#include "game/data/records/info.h"

namespace game::GameEntities {

enum class FixtureRoundType { Qualify, SemiFinal1, SemiFinal2, Final, Finished };

inline constexpr int kEntrants = 12;

// ---- One event of the career

struct Results : Info {
    float started = 0, finished = 0;
    int championship = 0, level = 0;
    std::vector<int> positions;  // trucks, the winner first

    Results() = default;
    Results(int championship, int level) : championship(championship), level(level) {}
    static void Describe(engine::Type<Results>&);
};

struct DragResults : Results {
    explicit DragResults(int championship = 0, int level = 0) : Results(championship, level) { positions.resize(kEntrants); }
    static void Describe(engine::Type<DragResults>&);
};

struct SideBySideResults : Results {
    explicit SideBySideResults(int championship = 0, int level = 0) : Results(championship, level) {
        positions.resize(kEntrants);
    }
    static void Describe(engine::Type<SideBySideResults>&);
};

struct FreestyleResults : Results {
    using Results::Results;
    static void Describe(engine::Type<FreestyleResults>&);
};

// ---- One round of an event

struct Round : Info {
    int results = 0;  // OID of the event's results
    int level = 0;
    FixtureRoundType roundType = FixtureRoundType::Qualify;

    Round() = default;
    explicit Round(const Results& results) : results(results.oid), level(results.level) {}
    static void Describe(engine::Type<Round>&);
};

struct DragRound : Round {
    using Round::Round;
    static void Describe(engine::Type<DragRound>&);
};

struct SideBySideRound : Round {
    using Round::Round;
    static void Describe(engine::Type<SideBySideRound>&);
};

// ---- What one truck achieved

struct Result : Info {
    int position = 0, truck = 0;
    bool isPlayer = false;
    int results = 0;  // OID of the event's results
    int level = 0;

    Result() = default;
    Result(int truck, const Results& results) : truck(truck), results(results.oid) {}
    static void Describe(engine::Type<Result>&);
};

// A run against an opponent.
struct RaceResult : Result {
    // Times are only compared with those of the same course: raise this when races lead another way through the arenas.
    static constexpr int kCourse = 1;

    int round = 0;
    std::vector<float> splits;  // three times, seconds; none: not measured
    int opponent = 0;
    FixtureRoundType roundType = FixtureRoundType::Qualify;
    int score = 0;
    float splitTotal = 0;
    bool leader = false;
    float leadTime = 0, reactionTime = 0;
    int course = 0;  // set when it is stored

    RaceResult() = default;
    explicit RaceResult(const Round&);
    float Total() const;  // seconds
    static void Describe(engine::Type<RaceResult>&);
};

struct DragResult : RaceResult {
    using RaceResult::RaceResult;
    static void Describe(engine::Type<DragResult>&);
};

struct SideBySideResult : RaceResult {
    using RaceResult::RaceResult;
    static void Describe(engine::Type<SideBySideResult>&);
};

struct FreestyleResult : Result {
    int points = 0;

    using Result::Result;
    static void Describe(engine::Type<FreestyleResult>&);
};

}  // namespace game::GameEntities
