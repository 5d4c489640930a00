#include "game/data/livery/truck_state.h"

#include <algorithm>
#include <iterator>

#include "engine/types/type.h"
#include "game/data/records/truck_state.h"
#include "game/data/records/unlocks.h"
#include "game/data/store/database.h"
#include "game/data/store/truck_damage.h"

using namespace engine;

namespace game {
namespace {

struct TruckState {
    std::vector<UpgradeUnlocked> owned;
    std::vector<UpgradeAttached> fitted;
    std::vector<DamageInfo> damage;  // holds one entry at most

    static void Describe(Type<TruckState>& t) {
        t.Name("TruckState");
        t.Field("owned", &TruckState::owned);
        t.Field("fitted", &TruckState::fitted);
        t.Field("damage", &TruckState::damage);
    }
};

template <class T> std::vector<T> PartsOf(int truck) {
    return Database::ObjectDb()->Where<T>([=](const T& part) { return part.truck == truck; });
}

// Gives the records the number that the truck has in another store.
template <class T> void Renumber(std::vector<T>& records, int T::* number, int truck) {
    for (T& record : records) record.*number = truck, record.oid = 0, record.modified = {};
}
void Renumber(TruckState& state, int truck) {
    Renumber(state.owned, &UpgradeUnlocked::truck, truck);
    Renumber(state.fitted, &UpgradeAttached::truck, truck);
    Renumber(state.damage, &DamageInfo::truckOID, truck);
}

TruckState StateOf(int truck) {
    TruckState state;
    state.owned = PartsOf<UpgradeUnlocked>(truck);
    state.fitted = PartsOf<UpgradeAttached>(truck);
    if (auto damage = Database::GetTruckDamage(truck)) state.damage.push_back(*std::move(damage));
    return state;
}

// A friend's server could name any number of parts. All of them would go along with the career, and each is looked at often.
TruckState Read(Span packed) {
    constexpr std::size_t kMostParts = 200;  // there are some 50
    TruckState state = FromBinary<TruckState>(packed);
    if (state.owned.size() > kMostParts) state.owned.resize(kMostParts);
    if (state.fitted.size() > kMostParts) state.fitted.resize(kMostParts);
    return state;
}

void Put(int truck, TruckState state) {
    Renumber(state, truck);
    Database::ForgetTruckState(truck);
    Database::StoreObjects(state.owned, state.fitted, state.damage);
}

}  // namespace

Bytes Database::PackTruckState(int truckOID) {
    if (!ObjectDb()) return {};
    TruckState state = StateOf(truckOID);
    Renumber(state, 0);
    return ToBinary(state);
}

void Database::PutTruckState(int truckOID, Span packed) {
    TruckState state = Read(packed);
    if (ObjectDb()) Put(truckOID, std::move(state));
}

void Database::MergeTruckState(int truckOID, Span packed, int ours) {
    TruckState state = Read(packed);
    if (!ObjectDb()) return;
    TruckState here = StateOf(truckOID);
    for (const UpgradeUnlocked& part : here.owned)
        if (std::ranges::none_of(state.owned,
                                 [&](const auto& other) { return other.type == part.type && other.index == part.index; }))
            state.owned.push_back(part);
    const auto isOurs = [&](const UpgradeAttached& part) { return (ours & kFittedPart << part.type) != 0; };
    std::erase_if(state.fitted, isOurs);
    std::ranges::copy_if(here.fitted, std::back_inserter(state.fitted), isOurs);
    if (ours & kTruckDamage) state.damage = std::move(here.damage);
    Put(truckOID, std::move(state));
}

void Database::ForgetTruckState(int truckOID) {
    if (!ObjectDb()) return;
    for (const auto& part : PartsOf<UpgradeUnlocked>(truckOID)) Delete(part);
    for (const auto& part : PartsOf<UpgradeAttached>(truckOID)) Delete(part);
    ObjectDb()->RemoveWithKey<DamageInfo>(std::to_string(truckOID));
}

}  // namespace game
