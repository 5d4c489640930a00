#include "game/levels/objects/course/respawn.h"
#include "engine/physics/body.h"
#include "game/levels/objects/colliders.h"
#include "game/levels/objects/drag_strip.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {

class LevelObjectsTest : public TruckTest {
protected:
    static BoxCollider& Zone(Vec3 at, Vec3 size) {
        auto& zone = SceneObject::Create("Zone").Add<BoxCollider>();
        zone.GetTransform().SetPosition(at);
        zone.SetSize(size);
        zone.SetTrigger(true);
        return zone;
    }
    static void Point(std::string id, Vec3 at) {
        auto& point = SceneObject::Create("Point").Add<RespawnPointData>();
        point.id = std::move(id);
        point.GetTransform().SetPosition(at);
    }
    static void RespawnArea(std::string id, Vec3 at, Vec3 size) {
        Zone(at, size).GetObject().Add<RespawnTriggerData>().respawnPointId = std::move(id);
    }
    static Body& Crate(Vec3 at) {
        SceneObject& crate = SceneObject::Create("Crate");
        crate.GetTransform().SetPosition(at);
        crate.Add<BoxCollider>();
        return crate.Add<Body>();
    }
};

TEST_F(LevelObjectsTest, AnAxleThatEntersARespawnAreaTakesItsTruckAlong) {
    TruckRoot& truck = NewTruck();
    Run(1);
    Point("pit", {100, 1, 0});
    RespawnArea("pit", {1.7f, 0.84f, 1.72f}, {0.2f, 0.2f, 0.2f});  // touches only the inside of the front right tyre
    Run(1);
    EXPECT_NEAR(truck.GetTransform().Position().x, 100, 2);
    EXPECT_LT(Distance(truck.front->GetTransform().Position(), truck.GetTransform().Position()), 2);
}

TEST_F(LevelObjectsTest, PropsArriveAtRestOrPassWhenThePointIsUnknown) {
    for (const char* id : {"b", "", "a", "b"}) Point(id, {100, 0.5f, 0});
    EXPECT_EQ(RespawnPointData::Choices(), (std::vector<std::string>{"a", "b"}));
    RespawnArea("a", {0, 5, 0}, {4, 1, 4});
    RespawnArea("c", {20, 5, 0}, {4, 1, 4});
    const Body &sent = Crate({0, 9, 0}), &passed = Crate({20, 9, 0});
    Run(2);
    EXPECT_LT(Distance(sent.GetTransform().Position(), {100, 0.5f, 0}), 0.1f);
    EXPECT_NEAR(passed.GetTransform().Position().x, 20, 0.5f);
}

TEST_F(LevelObjectsTest, AHollowPropGetsItsHollowsBack) {
    SceneObject& prop = SceneObject::Create("Prop");
    auto& shape = prop.Add<MeshCollider>();
    auto& data = prop.Add<ColliderTriggerData>();
    data.colliders = {&shape, {}};
    for (const bool trigger : {true, false}) {
        data.isTrigger = trigger;
        data.ApplyPropertyChanges();
        EXPECT_EQ(shape.Trigger(), trigger);
        EXPECT_EQ(shape.Convex(), trigger);
    }
}

TEST_F(LevelObjectsTest, ARelayTellsOnlyOfWhatIsAllowed) {
    auto& relay = Zone({0, 5, 0}, {10, 1, 10}).GetObject().Add<ColliderEvent>();
    std::vector<Collider*> entered;
    relay.onTriggerEnterEvent = [&](Collider&, Collider& other) { entered.push_back(&other); };
    Crate({-2, 7, 0});
    Collider* const wanted = Crate({2, 7, 0}).Get<Collider>();
    relay.allowedCollisions = {{wanted}};
    Run(1);
    EXPECT_EQ(entered, std::vector{wanted});
}

TEST_F(LevelObjectsTest, ATruckIsStagedWhenItStandsAndFailsOnceWhenItOvershoots) {
    SceneObject& start = SceneObject::Create("Start");
    start.SetActive(false);
    auto& staging = start.Add<StagingArea>();
    staging.allowedAreas = {&Zone({0, 1, 0}, {8, 2, 8})};
    staging.disallowedAreas = {&Zone({0, 1, 12}, {8, 2, 2})};
    start.SetActive(true);

    TruckRoot& truck = NewTruck();
    int staged = 0;
    std::vector<StagingArea::StagingError> errors;
    staging.Stage(truck, [&](TruckRoot&) { staged++; }, [&](TruckRoot&, auto error) { errors.push_back(error); });
    Run(2);
    EXPECT_EQ(staged, 1);
    truck.inputController->throttle = 1;
    Run(4);
    EXPECT_EQ(errors, std::vector{StagingArea::StagingError::Disallowed});
}

}  // namespace game
