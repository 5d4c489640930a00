#include "game/data/livery/truck_state.h"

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
    std::vector<DamageInfo> damage;  // none or one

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

// For another truck, in another store.
template <class T> void Renumber(std::vector<T>& records, int T::* number, int truck) {
    for (T& record : records) record.*number = truck, record.oid = 0, record.modified = {};
}
void Renumber(TruckState& state, int truck) {
    Renumber(state.owned, &UpgradeUnlocked::truck, truck);
    Renumber(state.fitted, &UpgradeAttached::truck, truck);
    Renumber(state.damage, &DamageInfo::truckOID, truck);
}

}  // namespace

Bytes Database::PackTruckState(int truckOID) {
    if (!ObjectDb()) return {};
    TruckState state;
    state.owned = PartsOf<UpgradeUnlocked>(truckOID);
    state.fitted = PartsOf<UpgradeAttached>(truckOID);
    if (auto damage = GetTruckDamage(truckOID)) state.damage.push_back(*std::move(damage));
    Renumber(state, 0);
    return ToBinary(state);
}

void Database::PutTruckState(int truckOID, Span packed) {
    TruckState state = FromBinary<TruckState>(packed);
    if (!ObjectDb()) return;
    Renumber(state, truckOID);
    ForgetTruckState(truckOID);
    StoreObjects(state.owned, state.fitted, state.damage);
}

void Database::ForgetTruckState(int truckOID) {
    if (!ObjectDb()) return;
    for (const auto& part : PartsOf<UpgradeUnlocked>(truckOID)) Delete(part);
    for (const auto& part : PartsOf<UpgradeAttached>(truckOID)) Delete(part);
    ObjectDb()->RemoveWithKey<DamageInfo>(std::to_string(truckOID));
}

}  // namespace game
