#include <gtest/gtest.h>

#include "engine/physics/collider.h"
#include "engine/scene/layers.h"
#include "engine/scene/transform.h"
#include "game/modes/roam/start_places.h"
#include "tests/game/roam/event_table.h"

using namespace engine;
using namespace game;

class StartsTest : public EventTable {};

// A yard too small for the ring, grid or row that an event wants: its edge pushes many places together.
TEST_F(StartsTest, NoTwoTrucksShareAPlace) {
    SceneObject& yard = SceneObject::Create("Yard");
    yard.SetLayer(engine::Layers::Index("Ground"));
    yard.GetTransform().SetPosition({0, -0.5f, 0});
    yard.Add<BoxCollider>().SetSize({36, 1, 24});

    constexpr int kTrucks = 8;
    int pushed = 0;  // trucks that don't start where the rules want them
    for (const FreeroamEventType type : FreeroamEventCatalog::Implemented()) {
        SCOPED_TRACE(FreeroamEventCatalog::MemberName(type));
        const auto mode = FreeroamEventCatalog::Create(type);
        mode->Setup(*this);
        std::vector<Vec3> places;
        for (int i = 0; i < kTrucks; i++) {
            const Vec3 place = StartPlaceOf(*mode, *this, i, kTrucks).position;
            pushed += place != mode->GetStartPosition(*this, i, kTrucks);
            for (const Vec3 other : places) EXPECT_GE(Distance(place, other), 4);
            places.push_back(place);
        }
        mode->Cleanup(*this);
    }
    EXPECT_GT(pushed, 0);
}

// A wall pushes places aside, but not in to the hill, where a truck would gain time without being driven.
TEST_F(StartsTest, NobodyStartsOnTheHill) {
    const auto add = [](const char* layer, Vec3 at, Vec3 size) {
        SceneObject& thing = SceneObject::Create(layer);
        thing.SetLayer(engine::Layers::Index(layer));
        thing.GetTransform().SetPosition(at);
        thing.Add<BoxCollider>().SetSize(size);
    };
    add("Ground", {0, -0.5f, 0}, {90, 1, 90});
    add("Wall", {14, 5, 0}, {1, 10, 10});
    const auto hill = FreeroamEventCatalog::Create(FreeroamEventType::KingOfTheHill);
    for (int i = 0; i < 6; i++) EXPECT_GT(EventModeBase::DistXZ(StartPlaceOf(*hill, *this, i, 6).position, anchor), 14 + 4);
}
