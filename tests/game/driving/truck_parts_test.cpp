#include "game/driving/parts/truck_parts.h"

#include "engine/physics/body.h"
#include "engine/render/material.h"
#include "engine/render/projector.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "game/driving/parts/axle_steering_rig.h"
#include "game/driving/parts/fittings.h"
#include "game/driving/parts/truck_body.h"
#include "game/framework/rendering/projected_shadow.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {
namespace {

using TruckParts = TruckTest;

Transform& Part(const TruckRoot& truck, std::string_view path) { return *truck.GetTransform().Find(path); }

// The distance between the visible end of a part and the place where it is attached.
float Gap(const Transform& link, const Transform& pin) {
    const Transform& drawn = link.Get<MeshFilter>(Where::Below)->GetTransform();
    const float reach = drawn.Get<MeshFilter>()->SharedMesh()->Data().box.Max().z;
    return Distance(link.Position() + link.Forward() * (reach * drawn.WorldScale().z), pin.Position());
}

TEST_F(TruckParts, LinksStayOnTheAxlesThroughALanding) {
    for (const float size : {1.f, 0.72f}) {
        TruckRoot& truck = NewTruck({size * 100, 0, 0});
        truck.GetTransform().SetLocalScale(Vec3::One() * size);
        truck.MoveTo({size * 100, 5, 0}, Quat::Euler({10, 0, 20}));
        float shortest = kInfinity;
        for (int frame = 0; frame < 90; frame++) {
            Frame();
            truck.UpdateSuspension();  // called here, since it isn't updated while nothing is drawn
            const SuspensionLinks& links = truck.links;
            ASSERT_EQ(links.suspensionModel.size(), 18);
            for (size_t i = 0; i < links.suspensionModel.size(); i++)
                ASSERT_LT(Gap(*links.suspensionModel[i], *links.suspensionTarget[i]), 0.05f)
                    << links.suspensionModel[i]->Name();
            shortest = std::min(shortest, Part(truck, "Upgrades/Suspension/ShockFL").LocalScale().z);
        }
        EXPECT_LT(shortest, 0.48f);  // so the parts have moved
    }
}

TEST_F(TruckParts, TheTieRodStaysOnItsArms) {
    TruckRoot& truck = NewTruck();
    truck.inputController->steering = 1;
    Run(1.5);
    for (const std::string axle : {"AxleFront/Steering", "AxleBack/Steering"}) {
        const Transform &arm = Part(truck, axle + "/ArmRight"), &rod = Part(truck, axle + "/TieRod");
        EXPECT_GT(std::abs(rod.LocalPosition().x), 0.04f);
        EXPECT_LT(Distance(arm.PointToWorld({0, 0, 0.3f}), rod.PointToWorld({0.86f, 0.02f, 0.3f})), 0.03f);
    }
    EXPECT_EQ(AxleSteeringRig::RearAxle(truck.GetTransform()), &Part(truck, "AxleBack/Steering"));
}

TEST_F(TruckParts, WidthIsAlwaysThatAtRestTimesTheMultiplier) {
    TruckRoot& truck = NewTruck();
    auto& rig = *Part(truck, "AxleFront/Steering").Get<AxleSteeringRig>();
    rig.SetWidth(1.5f);
    rig.SetWidth(1.2f);
    EXPECT_TRUE(Near(Part(truck, "AxleFront/Housing").LocalScale(), Vec3{1.2f, 1, 1}));
    EXPECT_NEAR(Part(truck, "AxleFront/Steering/ArmLeft").LocalPosition().x, -0.86f * 1.2f, 1e-5f);
}

TEST_F(TruckParts, ABodyFadesAwayAndTurnsBackHalfway) {
    TruckBody& body = Instantiate(*Assets::Load<TruckBody>("Body/truck_Bigfoot15"));
    Frame();
    Renderer& shell = *body.GetTransform().Find("Shell")->Get<Renderer>();
    const Material* const paint = shell.SharedMaterial();

    body.FadeBody(true);
    Run(0.16);
    const Ref<Material> fading = shell.SharedMaterial();
    EXPECT_NEAR(fading->Get<float>(Property("_FadeAmount")), 0.5f, 0.1f);
    body.FadeBody(false);
    Run(0.25);
    EXPECT_TRUE(shell.Enabled());
    EXPECT_EQ(shell.SharedMaterial(), paint);
    EXPECT_FALSE(fading);

    body.FadeBody(true);
    Run(0.4);
    EXPECT_FALSE(shell.Enabled());
    EXPECT_EQ(shell.SharedMaterial(), paint);
}

TEST_F(TruckParts, AGhostIsMadeOnce) {
    TruckRoot& truck = NewTruck();
    TruckChassis& chassis = *truck.truckRigidbodyChassis;
    const Renderer& frame = *Part(truck, "Frame").Get<Renderer>();
    const Material* const solid = frame.SharedMaterial();
    chassis.ChangeToTransparent();
    const Material* const ghost = frame.SharedMaterial();
    EXPECT_EQ(ghost->Get<float>(Property("_GhostAlpha")), 0.05f);
    chassis.ChangeToTransparent();
    chassis.ChangeToOpaque();
    EXPECT_EQ(frame.SharedMaterial(), solid);
    chassis.ChangeToTransparent();
    EXPECT_EQ(frame.SharedMaterial(), ghost);
}

// Only one of them has a shadow that is drawn from the light.
TEST_F(TruckParts, EachTruckHasOneShadow) {
    TruckRoot &player = NewTruck(), &other = NewTruck({10, 0, 0});
    const auto painted = [](const TruckRoot& truck) { return truck.Get<TruckShadow>()->projector->Enabled(); };
    const auto cast = [&](uint32_t layers) {
        ProjectedShadow::CreateOrRetarget(&player.GetTransform(), nullptr, {.resolution = 16, .cullingMask = layers}, false);
        Frame(), Frame();
    };
    cast(Layers::Mask({"Truck"}));
    EXPECT_FALSE(painted(player));
    EXPECT_TRUE(painted(other));
    cast(0);  // as when shadows are switched off
    EXPECT_TRUE(painted(player));
    for (Renderer* renderer : other.GetAll<Renderer>(Where::Below)) renderer->SetEnabled(false);  // hides the other truck
    Frame();
    EXPECT_FALSE(painted(other));
}

TEST_F(TruckParts, APaintedShadowLiesBelowATruckThatLeans) {
    TruckRoot& truck = NewTruck();
    for (const Vec3 lean : {Vec3{0, 30, 0}, {80, 30, 0}, {-90, 30, 0}, {0, 30, 90}}) {
        truck.MoveTo({0, 6, 0}, Quat::Euler(lean));
        Frame();
        const Transform& shadow = truck.Get<TruckShadow>()->projector->GetTransform();
        EXPECT_LT(Angle(shadow.Forward(), -Vec3::Up()), 0.1f);
        EXPECT_LT(Angle(shadow.Up(), Quat::Euler({0, 30, 0}) * Vec3::Forward()), 5) << lean.x << " " << lean.z;
    }
}

}  // namespace
}  // namespace game
