#include "game/data/store/championships.h"

#include <fmt/format.h>

#include <algorithm>
#include <tuple>

#include "game/data/records/database_assets.h"
#include "game/data/store/database.h"

using namespace engine;

namespace game::Database {

std::vector<EventInfo> Events(int championship) {
    std::vector<EventInfo> events;
    std::ranges::copy_if(DatabaseAssets::AllEvents, std::back_inserter(events), [=](const EventInfo& event) {
        return event.championship == championship && event.type != EventInfoType::SideBySide;
    });
    return events;
}

const ChampionshipInfo* Championship(int oid) {
    const auto found = std::ranges::find(DatabaseAssets::AllChampionships, oid, &ChampionshipInfo::oid);
    return found == DatabaseAssets::AllChampionships.end() ? nullptr : &*found;
}

// ---- Progress in championships

ChampionshipProgress GetChampionshipProgress(int championship) {
    std::optional<ChampionshipProgress> progress;
    if (RecordStore* store = ObjectDb())
        progress = store->First<ChampionshipProgress>([=](const auto& other) { return other.championship == championship; });
    if (!progress) progress.emplace().championship = championship;
    progress->events.resize(Events(championship).size());  // the championship may have got more events since
    return *progress;
}

static ChampionshipProgress Raised(int championship, int event, int trophy) {
    ChampionshipProgress progress = GetChampionshipProgress(championship);
    int& best = progress.events.at(event);
    best = std::max(best, trophy);
    return progress;
}

// ---- One run of a championship

std::optional<ChampionshipResults> FindUnfinishedChampionship(int championship) {
    RecordStore* const store = ObjectDb();
    if (!store) return {};
    return store->First<ChampionshipResults>(
        [=](const auto& run) { return run.championship == championship && !run.IsFinished(); });
}

bool HasDriven(int championship) {
    RecordStore* const store = ObjectDb();
    const int events = int(Events(championship).size());
    return store && store->First<ChampionshipResults>([=](const auto& run) {
        return run.championship == championship && run.IsFinished() && run.nextEvent >= events;
    });
}

std::vector<ChampionshipEntrant> FindChampionshipEntrants(int results) {
    RecordStore* const store = ObjectDb();
    if (!store) return {};
    auto entrants = store->Where<ChampionshipEntrant>([=](const auto& entrant) { return entrant.results == results; });
    std::ranges::sort(entrants, {},
                      [](const auto& entrant) { return std::tuple(-entrant.points, entrant.lastPlace, entrant.oid); });
    return entrants;
}

TruckAssets FindChampionshipTrucks(int results, const TruckAsset* profileTruck) {
    std::vector<ChampionshipEntrant> entrants = FindChampionshipEntrants(results);
    if (profileTruck) std::erase_if(entrants, [&](const auto& entrant) { return entrant.truck == profileTruck->oid; });
    const TruckAssets trucks = Trucks(entrants);
    for (TruckAsset* truck : trucks) {
        const auto entrant = std::ranges::find(entrants, truck->oid, &ChampionshipEntrant::truck);
        truck->difficulty = entrant->difficulty;
        truck->prevDifficulty = entrant->prevDifficulty;
    }
    return trucks;
}

static int TrophyOf(int truck, std::span<const int> positions) {
    const auto place = std::ranges::find(positions, truck) - positions.begin();
    return place < 3 && place < std::ssize(positions) ? 3 - int(place) : 0;
}

// By finishing place among those who take part in the championship.
static std::vector<ChampionshipEntrant> GivePoints(const ChampionshipInfo& championship,
                                                   std::vector<ChampionshipEntrant> entrants,
                                                   std::span<const int> positions) {
    std::vector<ChampionshipEntrant> rewarded;
    for (int truck : positions)
        for (ChampionshipEntrant& entrant : entrants) {
            if (entrant.truck != truck || rewarded.size() == championship.points.size()) continue;
            entrant.points += championship.points[rewarded.size()];
            entrant.lastPlace = int(rewarded.size()) + 1;
            rewarded.push_back(entrant);
        }
    return rewarded;
}

void AddChampionshipResults(ChampionshipResults& results, std::span<const int> positions) {
    const ChampionshipInfo* const championship = Championship(results.championship);
    if (!championship) throw ArgumentError(fmt::format("There is no championship {}", results.championship), "results");

    const int event = results.nextEvent++, trophy = TrophyOf(profile->truck, positions);
    results.eventTrophies.resize(Events(results.championship).size());
    std::vector<ChampionshipProgress> progress;
    if (event >= 0 && event < std::ssize(results.eventTrophies)) {
        results.eventTrophies[event] = trophy;
        if (trophy) progress.push_back(Raised(results.championship, event, trophy));
    }
    auto rewarded = GivePoints(*championship, FindChampionshipEntrants(results.oid), positions);
    StoreObjects(rewarded, results, progress);
}

// ---- Difficulties

struct Ladder {
    int upTo;  // these values hold up to this place
    float difficulty, before;
};

static void Climb(std::span<const Ladder> ladder, std::span<TruckAsset* const> competitors) {
    for (int i = 0; i < std::ssize(competitors); i++) {
        const auto step = std::ranges::find_if(ladder, [=](const Ladder& step) { return i <= step.upTo; });
        if (step == ladder.end()) return;
        competitors[i]->difficulty = step->difficulty;
        competitors[i]->prevDifficulty = step->before;
    }
}

void SetDifficulties(std::span<TruckAsset* const> competitors) {
    static constexpr Ladder kLadder[] = {{0, 0, 0}, {2, 0.2f, 0}, {5, 0.5f, 0.2f}, {8, 0.7f, 0.5f}, {11, 1, 0.7f}};
    Climb(kLadder, competitors);
}
void SetDifficultiesDrag(std::span<TruckAsset* const> competitors) {
    static constexpr Ladder kLadder[] = {
        {0, 0.05f, 0}, {2, 0.07f, 0.05f}, {5, 0.1f, 0.07f}, {8, 0.13f, 0.1f}, {11, 0.15f, 0.13f}};
    Climb(kLadder, competitors);
}

}  // namespace game::Database
