#include "game/run/drag/fixture.h"

#include <fmt/format.h>
#include <algorithm>
#include <tuple>
#include <utility>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "game/data/records/truck_asset.h"
#include "game/data/store/levels.h"

using namespace engine;

namespace game {

using enum FixtureRoundType;

static constexpr float kSlowestBest = 60;  // seconds
static constexpr std::size_t kSeeding[] = {0, 7, 1, 6, 2, 5, 3, 4};

std::vector<Fixture::Entrant> Fixture::CreateEntrants(std::vector<TruckAsset*>& opponents, const TruckAsset& player) {
    std::erase(opponents, &player);
    if (!opponents.empty() && opponents.size() % 2 == 0) {
        Log::Warning(
            fmt::format("Fixture.CreateEntrants:truckInfoArray must be an odd number! {}, Removing last truck in the list",
                        opponents.size()));
        opponents.pop_back();
    }
    std::vector<Entrant> entrants;
    for (const TruckAsset* truck : opponents) entrants.push_back({truck->oid, false});
    entrants.push_back({player.oid, true});
    return entrants;
}

Fixture::Fixture(std::vector<Entrant> entrants, int level, int championship, bool qualifiersEnabled)
    : results(championship, level), roundType_(qualifiersEnabled ? Qualify : SemiFinal1) {
    for (int n = int(entrants.size()); n >= 2; n--)
        std::swap(entrants[std::size_t(Random::Shared().Range(0, n))], entrants[std::size_t(n - 1)]);
    roundEntrants_.assign(entrants.begin(), entrants.end());
}

// ---- Pair by pair

std::optional<Fixture::Pair> Fixture::GetPair() {
    if (roundType_ == Finished || roundEntrants_.size() < 2) return std::nullopt;
    Pair pair{roundEntrants_[0], roundEntrants_[1]};
    roundEntrants_.erase(roundEntrants_.begin(), roundEntrants_.begin() + 2);
    if (pair.two.humanControlled && !pair.one.humanControlled) std::swap(pair.one, pair.two);
    return pair;
}

Fixture::FixtureEvent Fixture::SetPair(const Run& one, const Run& two) {
    if (!dragResults.empty() && dragResults[0].roundType != roundType_) dragResults.clear();
    const bool oneLeads = Total(one.splits) < Total(two.splits);
    Record(one, two, oneLeads);
    Record(two, one, !oneLeads);
    Log::Info(fmt::format("dragResultOne: {}\tdragResultTwo: {} (All results {})", Total(one.splits), Total(two.splits),
                          recorded_ += 2));
    if (!roundEntrants_.empty()) return FixtureEvent::NextPair;

    RoundPositions();
    SetEntrants();
    roundType_ = FixtureRoundType(std::to_underlying(roundType_) + 1);
    return roundType_ == Finished ? FixtureEvent::Finished : FixtureEvent::NextRound;
}

Fixture::DragResult Fixture::ResultOf(const Run& run, const Run& other, bool leads) const {
    DragRound round(results);
    round.roundType = roundType_;
    DragResult result(round);
    result.splits.assign(run.splits.begin(), run.splits.end());
    result.truck = run.entrant.truck;
    result.isPlayer = run.entrant.humanControlled;
    result.opponent = other.entrant.truck;
    result.score = run.score;
    result.leader = leads;
    result.leadTime = Total(other.splits) - Total(run.splits);
    result.reactionTime = run.reactionTime;
    return result;
}

void Fixture::Record(const Run& run, const Run& other, bool leads) {
    const DragResult& result = dragResults.emplace_back(ResultOf(run, other, leads));
    if (result.score > biggestScore_) biggestScore = result.truck, biggestScore_ = result.score;
    if (result.Total() < fastestDrag_) fastestDrag = result.truck, fastestDrag_ = result.Total();
    if (result.leadTime > longestLead_) longestLead = result.truck, longestLead_ = result.leadTime;
    if (run.finished) KeepTime(result);
}

void Fixture::KeepTimeOfLost(const Run& player, const Run& other) {
    if (player.finished) KeepTime(ResultOf(player, other, false));
}

void Fixture::KeepTime(const DragResult& result) {
    const auto isThis = [&](const DragResult& kept) {
        return std::tie(kept.truck, kept.roundType, kept.splits) == std::tie(result.truck, result.roundType, result.splits);
    };
    if (std::ranges::any_of(finishedRuns_, isThis)) return;
    finishedRuns_.push_back(result);
    if (!result.isPlayer || result.Total() >= kSlowestBest || results.level == 0) return;
    if (isDragRace) return Database::SetDragScore(result);
    Log::Info(fmt::format("Player score (dragResult{}): {}", dragResults.size() % 2 ? "One" : "Two", result.Total()));
    Database::SetSideBySideScore(result);
}

// ---- Round by round

// Whoever is out now has their place for good. In a knockout the slowest winner ranks above the fastest loser.
void Fixture::RoundPositions() {
    std::vector<DragResult*> ranked;
    for (DragResult& result : dragResults) ranked.push_back(&result);
    std::ranges::sort(ranked, {}, [this](const DragResult* result) {
        return std::tuple(roundType_ != Qualify && !result->leader, result->Total(), result);
    });
    const std::size_t goOn = roundType_ == Qualify ? std::size(kSeeding) : roundType_ == Final ? 0 : ranked.size() / 2;
    for (std::size_t i = 0; i < ranked.size(); i++) {
        ranked[i]->position = int(i) + 1;
        if (i >= goOn) results.positions.at(i) = ranked[i]->truck;
    }
    if (roundType_ == Qualify) std::ranges::sort(dragResults, {}, &DragResult::position);
}

void Fixture::SetEntrants() {
    const auto enqueue = [this](const DragResult& result) { roundEntrants_.push_back({result.truck, result.isPlayer}); };
    if (roundType_ == Qualify) {
        for (const std::size_t place : kSeeding) enqueue(dragResults.at(place));
    } else {
        for (const DragResult& result : dragResults)
            if (result.leader) enqueue(result);
    }
}

// ---- Results so far

bool Fixture::NextRoundContains(int truck) const { return std::ranges::count(roundEntrants_, truck, &Entrant::truck) > 0; }

int Fixture::FindOverallPosition(int truck) const {
    return std::min(int(std::ranges::find(results.positions, truck) - results.positions.begin()) + 1, kEntrants);
}

const Fixture::DragResult* Fixture::FindBestResult(int truck) const {
    const DragResult* best = nullptr;
    for (const DragResult& result : finishedRuns_)
        if (result.truck == truck && (!best || result.Total() < best->Total())) best = &result;
    return best;
}

}  // namespace game
