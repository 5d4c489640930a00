#include "game/data/store/career_facts.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/types/type.h"
#include "game/data/records/championship.h"
#include "game/data/records/profile.h"
#include "game/data/records/unlocks.h"

using namespace engine;

namespace game::Database {

void CareerOwner::Describe(Type<CareerOwner>& t) {
    t.Name("GameEntities.CareerOwner").Base<Info>();
    t.Field("owner", &CareerOwner::owner);
    t.Field("accounts", &CareerOwner::accounts);
    t.Field("states", &CareerOwner::states);
}

std::optional<CareerOwner> OwnerIn(RecordStore& store) {
    return store.First<CareerOwner>([](const CareerOwner&) { return true; });
}

// Careers with equal texts are equal for the player, too, so it does no harm if two come to the same state by themselves.
static std::string StateOf(RecordStore& store) {
    int events = 0;
    for (const ChampionshipResults& run : store.All<ChampionshipResults>()) events += run.nextEvent;
    return fmt::format("{}/{}/{}/{}/{}", store.All<Profile>().begin()->cash(), store.All<TruckUnlocked>().size(),
                       store.All<UpgradeUnlocked>().size(), store.All<LevelUnlocked>().size(), events);
}

CareerFacts FactsOf(RecordStore& store) {
    const Profile& player = *store.All<Profile>().begin();
    return {.cash = player.cash(),
            .trucks = int(store.All<TruckUnlocked>().size()),
            .played = player.modified,
            .state = StateOf(store),
            .owner = OwnerIn(store).value_or(CareerOwner())};
}

bool CareerFacts::Knows(const CareerFacts& other) const {
    return state == other.state || std::ranges::count(owner.states, other.state) > 0;
}

// A few hundred states are months of play. A player who comes back after longer is asked once more.
static void Add(std::vector<std::string>& states, const std::string& state) {
    constexpr std::size_t kMost = 300;
    std::erase(states, state);
    states.push_back(state);
    if (states.size() > kMost) states.erase(states.begin());
}

void Put(RecordStore& store, CareerOwner owner) {
    owner.oid = OwnerIn(store).value_or(CareerOwner()).oid;
    store.Put(owner);
    store.Flush();
}

void TurnDown(CareerOwner& owner, const CareerFacts& other) {
    for (const std::string& state : other.owner.states) Add(owner.states, state);
    Add(owner.states, other.state);
}

}  // namespace game::Database
