#include <benchmark/benchmark.h>

#include "game/data/records/truck_state.h"
#include "game/data/records/unlocks.h"
#include "game/data/store/trucks.h"
#include "game/data/store/upgrades.h"
#include "tests/game/data/database_fixture.h"

using namespace engine;
using namespace game;
using namespace game::Database;

namespace {

// The data of a player who has played for years: 10,000 records, and dents in all trucks.
class OldStore : public DatabaseTest {
public:
    OldStore() {
        std::vector<UpgradeUnlocked> unlocked;
        std::vector<UpgradeAttached> attached;
        for (int i = 0; i < 5000; i++) {
            unlocked.emplace_back(i % 126 + 1, i % 9, i / 126 % 5);
            attached.emplace_back(i % 126 + 1, i % 9, i / 126 % 5);
        }
        std::vector<DamageInfo> damage(126);
        for (DamageInfo& truck : damage) {
            truck.truckOID = int(&truck - damage.data()) + 1;
            truck.hits.resize(100);
            truck.meshState.resize(60'000);
        }
        StoreObjects(unlocked, attached, damage);
    }
    void TestBody() override {}
    static void Reopen() { OpenAgain(); }
};

void Opens(benchmark::State& state) {
    const OldStore store;
    for (auto _ : state) OldStore::Reopen();
}
BENCHMARK(Opens)->Unit(benchmark::kMillisecond);

void SavesTheProfile(benchmark::State& state) {
    const OldStore store;
    for (auto _ : state) StoreObject(*profile);
}
BENCHMARK(SavesTheProfile)->Unit(benchmark::kMicrosecond);

void FindsThePowerOfATruck(benchmark::State& state) {
    const OldStore store;
    for (auto _ : state) benchmark::DoNotOptimize(FindTruckHorsePower(*Truck(7)));
}
BENCHMARK(FindsThePowerOfATruck)->Unit(benchmark::kMicrosecond);

}  // namespace
