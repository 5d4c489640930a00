#include "game/run/drag/invented_runs.h"

#include <algorithm>

#include "engine/core/random.h"
#include "game/data/records/level_asset.h"
#include "game/data/store/trucks.h"
#include "game/run/run_rules.h"

using namespace engine;

namespace game {

static float SplitTime(float least, float previousDifficulty, float difficulty) {
    return least * (1 + Lerp(previousDifficulty, difficulty, Random::Shared().Range(0.f, 1.f)));
}

Splits InventSplits(const LevelAsset& level, const TruckAsset& truck) {
    const float memory = DragDifficulty::Get(level.oid);
    Splits splits = level.minSplit;
    for (float& split : splits) split = SplitTime(split, truck.prevDifficulty * memory, truck.difficulty * memory);
    return splits;
}

static Fixture::Run RunOf(const LevelAsset& level, Fixture::Entrant entrant, Splits splits) {
    const float reaction = Random::Shared().Range(0.2f, 0.4f);
    splits[0] += reaction;
    return {entrant, splits, Random::Shared().Range(level.minDragScore, level.maxDragScore), reaction};
}

Fixture::Run InventRun(const LevelAsset& level, Fixture::Entrant entrant) {
    return RunOf(level, entrant, InventSplits(level, *Database::Truck(entrant.truck)));
}

std::optional<Fixture::Pair> InventHeats(Fixture& fixture, const LevelAsset& level) {
    while (const auto pair = fixture.GetPair()) {
        if (pair->one.humanControlled) return pair;
        const Fixture::Run one = InventRun(level, pair->one), two = InventRun(level, pair->two);
        if (fixture.SetPair(one, two) != Fixture::FixtureEvent::NextPair) break;
    }
    return std::nullopt;
}

void AutomaticFinishQualifiers(Fixture& fixture, const LevelAsset& level) {
    while (const auto pair = fixture.GetPair()) {
        const Splits splits{pair->one.humanControlled ? 61.f : 62.f, 0, 0};  // longer than any race can take
        Fixture::Run one = RunOf(level, pair->one, splits), two = RunOf(level, pair->two, splits);
        one.finished = two.finished = false;
        if (fixture.SetPair(one, two) != Fixture::FixtureEvent::NextPair) break;
    }
}

}  // namespace game
