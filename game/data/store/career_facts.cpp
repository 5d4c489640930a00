#include "game/data/store/career_facts.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "engine/assets/hash.h"
#include "engine/types/type.h"
#include "game/data/records/championship.h"
#include "game/data/records/database_assets.h"
#include "game/data/records/profile.h"
#include "game/data/records/truck_state.h"
#include "game/data/records/unlocks.h"
#include "game/data/store/database.h"

using namespace engine;

namespace game::Database {

void CareerOwner::Describe(Type<CareerOwner>& t) {
    t.Name("GameEntities.CareerOwner").Base<Info>();
    t.Field("owner", &CareerOwner::owner);
    t.Field("accounts", &CareerOwner::accounts);
    t.Field("states", &CareerOwner::states);
    t.Field("declined", &CareerOwner::declined);
    t.Field("played", &CareerOwner::played);
}

std::optional<CareerOwner> OwnerIn(RecordStore& store) {
    return store.First<CareerOwner>([](const CareerOwner&) { return true; });
}

// ---- States

constexpr int kFirstPaintedTruck = 2000;

// Painted trucks are left out: they go their own ways between machines, and have other numbers on each. Whoever changes this
// also changes kStateAtFirst.
static std::string StateOf(RecordStore& store) {
    std::set<std::string> all;  // a set, since there may be several records of the same thing, in any order
    const auto add = [&](const auto& records, auto describe) {
        for (const auto& record : records) all.insert(describe(record));
    };
    const auto addOfTrucks = [&](const auto& records, auto number, auto describe) {
        for (const auto& record : records)
            if (record.*number < kFirstPaintedTruck) all.insert(describe(record));
    };
    add(store.All<Profile>(), [](const Profile& player) { return "cash " + player.Cash(); });
    add(store.All<LevelUnlocked>(), [](const auto& level) { return "arena " + level.UniqueKey(); });
    add(store.All<ChampionshipResults>(), [](const ChampionshipResults& run) {
        return fmt::format("run {} {} {}", run.championship, run.started.ticks, run.nextEvent);
    });
    addOfTrucks(store.All<TruckUnlocked>(), &TruckUnlocked::truck,
                [](const auto& one) { return "truck " + one.UniqueKey(); });
    addOfTrucks(store.All<UpgradeUnlocked>(), &UpgradeUnlocked::truck,
                [](const auto& part) { return "part " + part.UniqueKey(); });
    addOfTrucks(store.All<UpgradeAttached>(), &UpgradeAttached::truck,
                [](const auto& part) { return "fitted " + part.UniqueKey(); });
    addOfTrucks(store.All<TruckNameOverride>(), &TruckNameOverride::truckOID,
                [](const TruckNameOverride& name) { return fmt::format("name {} {}", name.truckOID, name.displayName); });
    for (const TruckAsset* truck : DatabaseAssets::AllTrucksUnfiltered)
        if (truck->oid < kFirstPaintedTruck)
            add(store.WithKey<RewardInfo>(std::to_string(truck->oid)),
                [](const RewardInfo& look) { return fmt::format("look {} {}", look.truckOID, Sha256(look.data)); });
    all.erase("arena 1");  // everybody has it, but only once the career has been open
    std::string text;
    for (const std::string& line : all) text += line + "\n";
    return Sha256(AsBytes(text)).substr(0, 16);
}

// The state as older versions of the game wrote it. Careers still hold such texts.
static std::string OlderStateOf(RecordStore& store) {
    int events = 0;
    for (const ChampionshipResults& run : store.All<ChampionshipResults>()) events += run.nextEvent;
    return fmt::format("{}/{}/{}/{}/{}", store.All<Profile>().begin()->cash(), store.All<TruckUnlocked>().size(),
                       store.All<UpgradeUnlocked>().size(), store.All<LevelUnlocked>().size(), events);
}

// ---- Facts

CareerFacts FactsOf(RecordStore& store) {
    const Profile& player = *store.All<Profile>().begin();
    CareerFacts facts;
    facts.cash = player.cash();
    facts.trucks = int(store.All<TruckUnlocked>().size());
    facts.state = StateOf(store);
    facts.olderState = OlderStateOf(store);
    facts.owner = OwnerIn(store).value_or(CareerOwner());
    facts.past = facts.owner.states;
    const bool isAsNoted = !facts.past.empty() && facts.past.back() == facts.state;
    facts.played = isAsNoted ? facts.owner.played : player.modified;  // which changes with each start
    return facts;
}

bool CareerFacts::HasDeclined(const SavedCareer& other) const {
    return std::ranges::count(owner.declined, other.state) + std::ranges::count(owner.declined, other.olderState) > 0;
}

void Put(RecordStore& store, CareerOwner owner) {
    owner.oid = OwnerIn(store).value_or(CareerOwner()).oid;
    store.Put(owner);
    store.Flush();
}

CareerFacts NoteState(RecordStore& store, const std::string& owner) {
    CareerFacts now = FactsOf(store);
    CareerOwner record = now.owner;
    record.owner = owner;
    if (record.owner == now.owner.owner && !now.past.empty() && now.past.back() == now.state) return now;
    Lineage::Note(record.states, now.state);
    record.played = now.played;
    Put(store, record);
    now.owner = record, now.past = record.states;
    return now;
}

void Decline(CareerOwner& owner, const SavedCareer& other) { Lineage::Note(owner.declined, other.state); }

}  // namespace game::Database
