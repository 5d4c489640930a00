// Tests each truck of the catalogue, and each livery template.

#include "engine/core/random.h"
#include "engine/physics/body.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "game/data/records/database_assets.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/shell/generator.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {
namespace {

constexpr int kShares = 9;  // the trucks are divided into so many tests, which can run in parallel

class EveryTruckTest : public TruckTest, public testing::WithParamInterface<int> {
protected:
    static std::vector<const TruckAsset*> Share() {
        std::vector<const TruckAsset*> share;
        int number = 0;
        for (const auto* list : {&DatabaseAssets::AllTrucksUnfiltered, &DatabaseAssets::AllLiveryTemplates})
            for (const TruckAsset* truck : *list)
                if (number++ % kShares == GetParam()) share.push_back(truck);
        return share;
    }

    static void StandsLevel(TruckRoot& truck) {
        Run(2);
        EXPECT_LT(Angle(truck.GetTransform().Up(), Vec3::Up()), 1.5f);
        EXPECT_LT(Length(truck.chassis->Velocity()), 0.1f);
        for (const Ref<Wheel>& wheel : truck.allWheels) EXPECT_TRUE(wheel->contact.onGroundDown);
    }

    static void DrivesStraight(TruckRoot& truck) {
        // With full throttle, the strongest trucks would rise onto their rear wheels.
        truck.inputController->throttle = 0.6f;
        for (int step = 0; step < 750 && truck.GetTransform().Position().z < 200; step++) Loop::Step(0.04);
        EXPECT_GE(truck.GetTransform().Position().z, 200);
        EXPECT_LT(std::fabs(truck.GetTransform().Position().x), 4.5f);  // it keeps to its lane
    }

    // Checks that a dented body has no spikes. A spike is a corner far from its neighbours, which makes an edge much longer
    // than any was before.
    static void DentsWithoutASpike(TruckRoot& truck) {
        DamageTarget& shell = *truck.damageController->Targets()[0];
        const auto mesh = [&]() -> const MeshData& { return shell.Get<MeshFilter>()->SharedMesh()->Data(); };
        const MeshData whole = mesh();
        Random chance(truck.truckInfo->oid);
        for (int i = 0; i < 20; i++) {
            const std::size_t corner = std::size_t(chance.Range(0, int(whole.points.size())));
            const Vec3 inwards = whole.normals[corner] * -1.f;
            shell.DeformMesh(
                {.position = whole.points[corner], .direction = inwards, .normal = inwards, .velocity = {}, .power = 0.3f});
        }
        Run(1);  // until the body's metal has settled
        float longest = 0, deepest = 0;
        const MeshData& dented = mesh();
        for (std::size_t i = 0; i < dented.indices.size(); i++) {
            const uint32_t a = dented.indices[i], b = dented.indices[i % 3 == 2 ? i - 2 : i + 1];
            longest = std::max(longest, Distance(dented.points[a], dented.points[b]));
            if (a < whole.points.size()) deepest = std::max(deepest, Distance(dented.points[a], whole.points[a]));
        }
        EXPECT_GT(deepest, 0.1f);
        EXPECT_LT(longest, 0.5f);
    }
};

TEST_P(EveryTruckTest, StandsDrivesAndDents) {
    for (const TruckAsset* asset : Share()) {
        SCOPED_TRACE(asset->body);
        TruckRoot& truck = Generator::Trucks::Create("tested", *asset, {0, 1, 0}, {});
        truck.AddController(std::make_shared<Driver>());
        truck.Initialise(true);
        truck.MoveToGround({0, 1, 0}, {});
        truck.SettleOnSprings();
        StandsLevel(truck);
        DrivesStraight(truck);
        DentsWithoutASpike(truck);
        Generator::Trucks::Remove(&truck, false);
        Frame();
    }
}

INSTANTIATE_TEST_SUITE_P(Catalogue, EveryTruckTest, testing::Range(0, kShares));

}  // namespace
}  // namespace game
