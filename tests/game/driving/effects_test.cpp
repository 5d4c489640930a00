#include "engine/render/graphics.h"
#include "engine/render/particles.h"
#include "engine/scene/find.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/effects/dust_disturber.h"
#include "game/driving/effects/exhaust.h"
#include "game/driving/effects/volumetric_dust.h"
#include "game/driving/surfaces/surface.h"
#include "game/driving/surfaces/wet_zone.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {
namespace {

using Pool = VolumetricWheelDust;
using Kind = Pool::Kind;

class Effects : public TruckTest {
protected:
    Effects() { Graphics::Limit({}); }

    static int Count(Kind kind) {
        return int(
            std::ranges::count_if(Pool::Puffs(), [&](const Pool::Puff& puff) { return puff.active && puff.kind == kind; }));
    }
};

TEST_F(Effects, EachGroundGivesItsOwn) {
    struct {
        SurfaceType ground;
        float rain;
        Kind thrown, never;
    } const cases[] = {{SurfaceType::Dirt, 0, Kind::Cloud, Kind::Gob},
                       {SurfaceType::Mud, 0, Kind::Gob, Kind::Cloud},
                       {SurfaceType::Dirt, 1, Kind::Gob, Kind::Chunk},
                       {SurfaceType::Grass, 0, Kind::Grass, Kind::Gob},
                       {SurfaceType::Asphalt, 1, Kind::Smoke, Kind::Gob}};
    SceneObject& floor = *Find::ByName("Ground");
    WetZone& zone = floor.Add<WetZone>();
    zone.radius = 1000;
    for (const auto& [ground, rain, thrown, never] : cases) {
        SurfaceLibrary::ApplyTo(floor, ground);
        zone.strength = rain;
        TruckRoot& truck = NewTruck();
        truck.inputController->throttle = truck.inputController->steering = 1;
        int most = 0, wrong = 0;
        for (int frame = 0; frame < 300; frame++, Frame()) most = std::max(most, Count(thrown)), wrong += Count(never);
        EXPECT_GT(most, 3) << int(ground) << " in rain " << rain;
        EXPECT_EQ(wrong, 0) << int(ground) << " in rain " << rain;
        Destroy(&truck.GetObject());
        Run(4);
        EXPECT_TRUE(Pool::Puffs().empty());
    }
}

TEST_F(Effects, AFullPoolGivesUpDebrisFirstAndEmptiesAgain) {
    ASSERT_TRUE(Pool::Active());
    Pool::EmitGob({.life = 2});
    for (int i = 1; i < Pool::POOL_SIZE; i++) Pool::Emit({.life = 1});
    Run(0.5);
    Pool::EmitSmoke({.life = 0.05f, .alpha = 0.3f});
    EXPECT_EQ(Count(Kind::Gob), 0);
    EXPECT_EQ(Pool::Puffs()[0].life, 0.2f);
    EXPECT_EQ(Pool::Puffs()[0].alpha, 0.6f);
    Run(0.6);
    EXPECT_TRUE(Pool::Puffs().empty());
}

TEST_F(Effects, LowDetailHasNoPool) {
    Graphics::Settings().shading = Shading::Middle;
    EXPECT_FALSE(Pool::Active());
    Pool::Emit({});
    EXPECT_TRUE(Pool::Puffs().empty());
}

TEST_F(Effects, WhatPassesACloudStirsIt) {
    ASSERT_TRUE(Pool::Active());
    Transform& mover = SceneObject::Create("Mover").Add<DustDisturber>().GetTransform();
    Pool::Emit({.position = {2, 0, 2}, .life = 5});
    Pool::Emit({.position = {6, 0, 2}, .life = 5});
    for (int frame = 0; frame < 30; frame++, Frame()) {
        ASSERT_EQ(Count(Kind::Cloud), 2);  // clouds that nobody sees aren't simulated
        mover.SetPosition(mover.Position() + Vec3{0, 0, 0.15f});
    }
    EXPECT_GT(Distance(Pool::Puffs()[0].position, {2, 0, 2}), 0.2f);
    EXPECT_EQ(Pool::Puffs()[1].position.x, 6);
}

TEST_F(Effects, WetZonesDryTowardsTheirEdgeAndDoNotAddUp) {
    WetZone &zone = SceneObject::Create("Puddle").Add<WetZone>(), &weaker = SceneObject::Create("Damp").Add<WetZone>();
    weaker.strength = 0.4f;
    for (const Vec2 at : {Vec2{7.5f, 1}, {8.75f, 0.5f}, {10, 0}}) EXPECT_NEAR(WetZone::Sample({at.x, 50, 0}), at.y, 1e-5f);
    zone.SetEnabled(false);
    EXPECT_EQ(WetZone::Sample({}), 0.4f);
}

class Exhaust : public TruckTest {
protected:
    Exhaust() {
        motor_.SetEnabled(false);  // the test sets its values instead
        smoke_.SetTruckEngine(&motor_);
        Run(0.1);
    }

    TruckEngine& motor_ = SceneObject::Create("Engine").Add<TruckEngine>();
    ExhaustSmoke& smoke_ = Instantiate(*Assets::Load<ExhaustSmoke>("Effects/Exhaust"));
    ParticleSettings& look_ = smoke_.smokeParticleSystems[0]->Settings();
    const float fullRate_ = look_.rate.high;
    const Colour clean_ = look_.colour.high;
};

TEST_F(Exhaust, IdlesIsBoostedAndBlackens) {
    EXPECT_FLOAT_EQ(look_.rate.high, 0.05f * fullRate_);
    smoke_.EmitBoost(1, 0.5f);
    Run(0.3);
    smoke_.EmitBoost(1, 0.5f);  // replaces the first one
    Run(0.3);
    EXPECT_FLOAT_EQ(look_.rate.high, fullRate_);
    Run(0.3);
    EXPECT_FLOAT_EQ(look_.rate.high, 0.05f * fullRate_);
    smoke_.SetDamageSmoke(0.5f);
    Frame();
    EXPECT_FLOAT_EQ(look_.colour.high.r, clean_.r / 2);
    EXPECT_GE(look_.colour.high.a, 0.5f);
}

TEST_F(Exhaust, PuffsOnceForEachRev) {
    smoke_.revBurstOnly = true;
    struct {
        float rate;
        double seconds;
        bool smokes;
    } const steps[] = {{0.3f, 0.2, true},  {0.3f, 1.2, false},  {0.15f, 0.1, false},
                       {0.3f, 0.1, false}, {0.05f, 0.1, false}, {0.3f, 0.1, true}};
    for (const auto& [rate, seconds, smokes] : steps) {
        motor_.exhaustRate = rate;
        Run(seconds);
        EXPECT_EQ(look_.rate.high > 0, smokes) << Time::Now();
    }
}

}  // namespace
}  // namespace game
