#include "game/data/records/results.h"

#include <numeric>

#include "engine/types/type.h"

using namespace engine;

namespace game::GameEntities {

RaceResult::RaceResult(const Round& round) : round(round.oid), splits(3), roundType(round.roundType) {
    results = round.results;
    level = round.level;
}

float RaceResult::Total() const { return std::accumulate(splits.begin(), splits.end(), 0.0f); }

void Describe(Type<FixtureRoundType>& t) {
    t.Name("GameEntities.FixtureRoundType");
    t.Value("Qualify", FixtureRoundType::Qualify).Value("SemiFinal1", FixtureRoundType::SemiFinal1);
    t.Value("SemiFinal2", FixtureRoundType::SemiFinal2).Value("Final", FixtureRoundType::Final);
    t.Value("Finished", FixtureRoundType::Finished);
}

void Results::Describe(Type<Results>& t) {
    t.Name("GameEntities.Results").Base<Info>();
    t.Field("started", &Results::started);
    t.Field("finished", &Results::finished);
    t.Field("championship", &Results::championship);
    t.Field("level", &Results::level);
    t.Field("positions", &Results::positions);
}

void DragResults::Describe(Type<DragResults>& t) { t.Name("GameEntities.DragResults").Base<Results>(); }

void SideBySideResults::Describe(Type<SideBySideResults>& t) { t.Name("GameEntities.SideBySideResults").Base<Results>(); }

void FreestyleResults::Describe(Type<FreestyleResults>& t) { t.Name("GameEntities.FreestyleResults").Base<Results>(); }

void Round::Describe(Type<Round>& t) {
    t.Name("GameEntities.Round").Base<Info>();
    t.Field("results", &Round::results);
    t.Field("level", &Round::level);
    t.Field("roundType", &Round::roundType);
}

void DragRound::Describe(Type<DragRound>& t) { t.Name("GameEntities.DragRound").Base<Round>(); }

void SideBySideRound::Describe(Type<SideBySideRound>& t) { t.Name("GameEntities.SideBySideRound").Base<Round>(); }

void Result::Describe(Type<Result>& t) {
    t.Name("GameEntities.Result").Base<Info>();
    t.Field("position", &Result::position);
    t.Field("truck", &Result::truck);
    t.Field("isPlayer", &Result::isPlayer);
    t.Field("results", &Result::results);
    t.Field("level", &Result::level);
}

void RaceResult::Describe(Type<RaceResult>& t) {
    t.Name("GameEntities.RaceResult").Base<Result>();
    t.Field("round", &RaceResult::round);
    t.Field("splits", &RaceResult::splits);
    t.Field("opponent", &RaceResult::opponent);
    t.Field("roundType", &RaceResult::roundType);
    t.Field("score", &RaceResult::score);
    t.Field("splitTotal", &RaceResult::splitTotal);
    t.Field("leader", &RaceResult::leader);
    t.Field("leadTime", &RaceResult::leadTime);
    t.Field("reactionTime", &RaceResult::reactionTime);
    t.Field("course", &RaceResult::course);
}

void DragResult::Describe(Type<DragResult>& t) { t.Name("GameEntities.DragResult").Base<RaceResult>(); }

void SideBySideResult::Describe(Type<SideBySideResult>& t) { t.Name("GameEntities.SideBySideResult").Base<RaceResult>(); }

void FreestyleResult::Describe(Type<FreestyleResult>& t) {
    t.Name("GameEntities.FreestyleResult").Base<Result>();
    t.Field("points", &FreestyleResult::points);
}

}  // namespace game::GameEntities
