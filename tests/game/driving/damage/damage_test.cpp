#include <cmath>

#include "engine/core/random.h"
#include "engine/physics/body.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "game/driving/damage/crumple.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/mesh_state.h"
#include "game/driving/damage/scrapes/scrape_stamp.h"
#include "game/driving/parts/fittings.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/framework/platform/native_platform.h"
#include "game/framework/platform/native_platform_none.h"
#include "tests/game/driving/damage/damage_fixture.h"

using namespace engine;

namespace game {

TEST_F(DamageTest, AWallDentsTheFrontAndNothingElse) {
    const std::vector<Vec3> whole = Shown(shell_);
    DriveIntoWall(15);
    EXPECT_GT(damage_.Total(), 0);
    const std::vector<Vec3>& dented = Shown(shell_);
    float deepest = 0;
    for (std::size_t i = 0; i < whole.size(); i++) {
        const float moved = Distance(whole[i], dented[i]);
        deepest = std::max(deepest, moved);
        if (whole[i].z < 0.5f) EXPECT_EQ(moved, 0) << "at the back";
        // Folds may enlarge a dent, but nothing may stick out.
        EXPECT_LT(moved, 2 * shell_.maxDeform) << "a spike";
    }
    EXPECT_GT(deepest, 0.15f);

    DamageTarget::Repair(nullptr, Parts());
    EXPECT_EQ(Shown(shell_), whole);
    EXPECT_EQ(damage_.Total(), 0);
    EXPECT_FALSE(damage_.NeedsRepair());
}

TEST_F(DamageTest, ARecordGivesTheSameShape) {
    DriveIntoWall(20);
    DamageTarget::DamageInfo record = DamageTarget::GetDamageInfo(1, std::array{&shell_});
    ASSERT_FALSE(record.hits.empty());
    const std::vector<Vec3> dented = Shown(shell_);
    const std::vector<uint32_t> torn = shell_.Get<MeshFilter>()->SharedMesh()->Data().indices;
    const auto repeat = [&] {
        shell_.RestoreTarget();
        DamageTarget::ReplayDamage(record, std::array{&shell_});
        Run(0.1);
        float worst = 0;
        for (std::size_t i = 0; i < dented.size(); i++) worst = std::max(worst, Distance(Shown(shell_)[i], dented[i]));
        return worst;
    };
    EXPECT_LT(repeat(), 0.01f);
    EXPECT_EQ(shell_.Get<MeshFilter>()->SharedMesh()->Data().indices, torn);

    record.meshState.clear();  // as if the state belonged to another mesh. Then the recorded hits are repeated
    EXPECT_LT(repeat(), 0.001f);
    EXPECT_FALSE(shell_.HasHits());  // repeating them doesn't record them again
}

TEST_F(DamageTest, AHeavyBlowTearsAPieceOutAndRepairPutsItBack) {
    const auto& indices = shell_.Get<MeshFilter>()->SharedMesh()->Data().indices;
    const std::vector<uint32_t> whole = indices;
    const auto pieces = [] {
        return std::ranges::count(LoadedObjects<SceneObject>(), "DamagePiece",
                                  [](const auto* object) { return object->Name(); });
    };
    const DamageTarget::Hit blow{
        .position = {0, 1, 2.5f}, .direction = {0, -1, 0}, .normal = {0, -1, 0}, .velocity = {}, .power = 1.2f};
    shell_.DeformMesh(blow);
    Run(0.1);
    const auto torn = [&] {
        const auto& now = shell_.Get<MeshFilter>()->SharedMesh()->Data().indices;
        int gone = 0;
        for (std::size_t i = 0; i < now.size(); i += 3) gone += now[i] == now[i + 1];
        return gone;
    };
    EXPECT_GT(torn(), 3);
    EXPECT_GE(pieces(), 1);
    Run(2);  // the loose part moves, but damages nothing
    EXPECT_LT(truck_.GetTransform().Position().y, 2);

    shell_.RestoreTarget();
    Run(0.1);
    EXPECT_EQ(torn(), 0);
    EXPECT_EQ(shell_.Get<MeshFilter>()->SharedMesh()->Data().indices, whole);
}

TEST_F(DamageTest, ACrushedCarIsLowerForWheelsToo) {
    SceneObject& car = Instantiate(*Assets::Load<SceneObject>("Assets/Scenes/Levels/Props/car_sedan"), {20, 0, 0}, {});
    Frame();
    auto& body = *car.Get<DamageTarget>(Where::Below);
    const auto height = [&] { return body.meshCollider->WorldBounds().Max().y; };
    const float before = height();
    EXPECT_EQ(body.Total(), 0);
    for (int i = 0; i < 20; i++) {
        for (const float z : {-1.f, -0.3f, 0.4f, 1.f})
            body.Collide({20, before, z}, Vec3::Up(), {0, -1, 0}, 1, {0, -5, 0}, true, nullptr);
        Frame();
    }
    Run(1);
    EXPECT_LT(height(), before - 0.3f);
    EXPECT_GT(body.ContactCrush01({20, before, 0}), 0.5f);

    body.RestoreTarget();
    Run(1);
    EXPECT_NEAR(height(), before, 0.01f);
}

TEST_F(DamageTest, HitsFromStrangersDoNoHarm) {
    const float nan = std::nanf("");
    DamageTarget::DamageInfo record;
    record.hits = {{.position = {nan, 0, 0}, .direction = {0, 0, 1}, .normal = {}, .velocity = {}, .power = 1},
                   {.position = {0, 0.8f, 2.5f}, .direction = {0, 0, kInfinity}, .normal = {}, .velocity = {}, .power = 1},
                   {.position = {0, 0.8f, 2.5f}, .direction = {0, 0, -1000}, .normal = {}, .velocity = {}, .power = 1e30f}};
    for (DamageTarget::Hit& hit : record.hits) hit.childId = shell_.InstanceID();
    const std::vector<Vec3> whole = Shown(shell_);
    DamageTarget::ReplayDamage(record, std::array{&shell_});
    Run(0.1);
    for (std::size_t i = 0; i < whole.size(); i++) ASSERT_LT(Distance(Shown(shell_)[i], whole[i]), 2 * shell_.maxDeform);
}

TEST_F(DamageTest, ALostWheelRollsOnAndComesBack) {
    Run(0.5);
    Wheel& wheel = *damage_.wheels[1];
    const Vec3 place = wheel.GetTransform().LocalPosition();
    truck_.chassis->SetVelocity({0, 0, 8});
    truck_.front->SetVelocity({0, 0, 8});
    truck_.back->SetVelocity({0, 0, 8});
    EXPECT_EQ(damage_.RemoveWheel(1, false), &wheel);
    EXPECT_EQ(damage_.RemoveWheel(1, false), &wheel);  // the wheel is removed only once
    EXPECT_EQ(damage_.destroyedWheels, 1);
    EXPECT_TRUE(damage_.NeedsRepair());
    Run(1);
    EXPECT_GT(wheel.GetTransform().Position().z, 4);
    EXPECT_GT(wheel.GetTransform().Position().y, 0.3f);  // it lies on its tyre

    damage_.ResetFailures();
    Run(1);
    EXPECT_EQ(damage_.destroyedWheels, 0);
    EXPECT_LT(Distance(wheel.GetTransform().LocalPosition(), place), 0.001f);
    EXPECT_TRUE(wheel.contact.onGroundDown);
}

TEST_F(DamageTest, WhicheverWheelWasLostTheRepairedTruckStandsAsBefore) {
    const auto stands = [&] {
        std::array<Vec3, 4> places;
        for (int corner = 0; corner < 4; corner++)
            places[std::size_t(corner)] =
                truck_.GetTransform().PointToLocal(damage_.wheels[corner]->GetTransform().Position());
        return places;
    };
    Run(2);
    const auto before = stands();
    const float height = truck_.GetTransform().Position().y;
    for (int lost = 0; lost < 4; lost++) {
        damage_.RemoveWheel(lost, false);
        Run(1);
        damage_.ResetFailures();
        Run(3);
        const auto now = stands();
        for (std::size_t corner = 0; corner < 4; corner++)
            EXPECT_LT(Distance(now[corner], before[corner]), 0.02f)
                << "wheel " << corner << ", after " << lost << " was lost";
        EXPECT_NEAR(truck_.GetTransform().Position().y, height, 0.02f) << lost;
        EXPECT_LT(Angle(truck_.GetTransform().Up(), Vec3::Up()), 0.5f) << lost;
    }
}

TEST_F(DamageTest, ALostWheelRollsFarAndLiesStillInTheEnd) {
    truck_.front->SetVelocity({0, 0, 20});
    damage_.wheels[1]->angularVelocity = 20 / damage_.wheels[1]->radius;
    const Body& wheel = *damage_.RemoveWheel(1, false)->Get<Body>();
    Run(40);
    EXPECT_GT(wheel.GetTransform().Position().z, 60);
    EXPECT_TRUE(wheel.Asleep());
}

TEST_F(DamageTest, LostWheelsAreAFeatOnlyOfWhoDrivesHimself) {
    struct Service : NativePlatformNone {
        int reports = 0;
        void ReportAchievementProgress(const std::string&, double) override { reports++; }
    };
    struct Case {
        const char* who;
        bool player, remote, replay;
        int reports;
    };
    for (const Case& one : {Case{"a computer", false, false, false, 0}, Case{"another player", true, true, false, 0},
                            Case{"a replay", true, false, true, 0}, Case{"the player", true, false, false, 1}}) {
        const auto service = std::make_shared<Service>();
        NativePlatform platform(service);
        NativePlatform::ofGame = &platform;
        truck_.player = one.player, truck_.isRemoteProxy = one.remote, truck_.replayDriven = one.replay;
        for (int corner = 0; corner < 4; corner++) damage_.RemoveWheel(corner, false);
        EXPECT_EQ(service->reports, one.reports) << one.who;
        damage_.ResetFailures();
        NativePlatform::ofGame = nullptr;
    }
}

TEST_F(DamageTest, ALostAxleTakesItsWheelsAndComesBack) {
    Run(0.5);
    damage_.DetachAxle(1);
    EXPECT_EQ(damage_.destroyedWheels, 2);
    EXPECT_FALSE(damage_.IsWorking());
    EXPECT_TRUE(truck_.drivetrain->driveRearCut());
    Run(1);
    damage_.ResetFailures();
    truck_.MoveToGround({0, 1, 0}, {});
    Run(1);
    EXPECT_EQ(damage_.destroyedWheels, 0);
    EXPECT_FALSE(truck_.drivetrain->driveRearCut());
    for (const Ref<Wheel>& wheel : damage_.wheels) EXPECT_TRUE(wheel->contact.onGroundDown);
}

TEST_F(DamageTest, AWheelComesOffOnlyWhereFailuresAreOn) {
    const auto hitHard = [&] {
        damage_.WheelCollision(*damage_.wheels[0], engine::Layers::Index("Ground"), 30);
        return damage_.wheels[0]->broken;
    };
    damage_.failuresEnabled = false;
    EXPECT_FALSE(hitHard());
    damage_.failuresEnabled = true;
    EXPECT_FALSE(hitHard());  // in the first half minute of hard driving, nothing fails
    damage_.RaiseFailure(TruckFailureId::Wheel, TruckFailureParam::Pack(0, 1), true);
    EXPECT_TRUE(damage_.wheels[0]->broken);
    EXPECT_FALSE(damage_.TryRaiseFailure(TruckFailureId::Wheel, TruckFailureParam::Pack(0, 1), true));
}

TEST_F(DamageTest, ABodyThatIsMountedLaterStillLosesPaint) {
    TruckRoot& other = NewTruck({20, 0, 0});
    SceneObject& body = Instantiate(*Assets::Load<SceneObject>("Body/truck_Gravelmaw"));
    body.GetTransform().SetParent(&other.GetTransform(), Keep::Local);
    auto& part = *body.Get<DamageTarget>(Where::Below);
    part.ScrapeAt(part.GetTransform().PointToWorld({1, 0.6f, 0}), Vec3::Forward(), {-1, 0, 0}, 5, {});
    EXPECT_TRUE(part.HasScrapeWear());
}

TEST_F(DamageTest, AnAnchorFollowsADentAndLetsGoOfADeepOne) {
    constexpr Vec3 kSide{1, 0.7f, -1.5f};
    const auto anchored = damage_.TryRegisterAnchor(shell_.GetTransform().PointToWorld(kSide), 4, 0.2f);
    ASSERT_TRUE(anchored);
    DamageTarget& part = *anchored->target;
    part.DeformMesh(Blow(kSide, {-1, 0, 0}, 0.08f));
    EXPECT_LT(part.TryGetAnchor(anchored->anchor)->localDrift.x, -0.02f);
    EXPECT_FALSE(part.TryGetAnchor(anchored->anchor)->released);

    part.DeformMesh(Blow(kSide, {-1, 0, 0}, 0.5f));
    EXPECT_TRUE(part.TryGetAnchor(anchored->anchor)->released);
    part.ReleaseAnchor(anchored->anchor);
    EXPECT_FALSE(part.TryGetAnchor(anchored->anchor));
}

TEST_F(DamageTest, WhatGivesWayAsAWholeComesBackExactly) {
    const Transform& place = shell_.GetTransform();
    const Vec3 position = place.LocalPosition();
    const Quat rotation = place.LocalRotation();
    const auto dipsAndReturns = [&] {
        Run(0.06);
        EXPECT_LT(place.LocalPosition().y, position.y - 0.002f);
        Run(3);
        EXPECT_EQ(place.LocalPosition(), position);
        EXPECT_EQ(place.LocalRotation(), rotation);
    };
    Run(0.5);
    shell_.enableSpringCompression = true;
    shell_.Collide(place.PointToWorld({0, 1, 2}), Vec3::Up(), {0, -1, 0}, 0.01f, {}, false, nullptr);
    dipsAndReturns();

    shell_.enableSpringCompression = false;
    shell_.GetObject().Add<ImpactReactor>();
    const Vec3 point = place.PointToWorld({0, 1, 2});
    shell_.OnWheelContact({point, Vec3::Up(), point + Vec3::Up(), {}, 0, 6, nullptr});
    dipsAndReturns();
}

TEST_F(DamageTest, AnAntennaSinksInWithItsRoofAndFallsWithIt) {
    const Vec3 top = *std::ranges::max_element(Shown(shell_), {}, &Vec3::y);
    auto& antenna = Instantiate(*Assets::Load<AntennaSpring>("Body/Gadgets/antenna"), &shell_.GetTransform());
    antenna.GetTransform().SetLocalPosition(top);
    Run(0.1);
    const auto height = [&] { return antenna.GetTransform().LocalPosition().y; };
    EXPECT_NEAR(height(), top.y, 0.001f);
    const float stood = height();
    shell_.DeformMesh(Blow(top, {0, -1, 0}, 0.4f));
    Run(0.1);
    EXPECT_LT(height(), stood - 0.03f);
    EXPECT_TRUE(antenna.geoParent->GetObject().ActiveSelf());

    for (int i = 0; i < 20; i++) shell_.DeformMesh(Blow(top, {0, -1, 0}));
    Run(0.1);
    EXPECT_FALSE(antenna.geoParent->GetObject().ActiveSelf()) << "the roof has a hole there";
    shell_.RestoreTarget();
    Run(0.1);
    EXPECT_TRUE(antenna.geoParent->GetObject().ActiveSelf());
    EXPECT_NEAR(height(), stood, 0.001f);
}

TEST_F(DamageTest, APartFallsAwayAfterItsLastHit) {
    Ref<DamageTarget> trim = damage_.Targets()[2];
    trim->isFallAway = true;
    trim->fallAwayHits = 1;
    DriveIntoWall(12);
    EXPECT_FALSE(trim->GetTransform().IsUnder(truck_.GetTransform()));
    EXPECT_TRUE(trim->GetObject().HasTag("Debris"));
    EXPECT_LT(truck_.GetTransform().Position().y, 3);
}

TEST(ScrapeStampTest, HasItsFixedForm) {
    ScrapeStamp stamp;
    stamp.center = {0.1234f, -0.5f, 2};
    stamp.along = {1, 0, 0};
    stamp.normal = {0, 1, 0};
    stamp.perp = {0, 0, 1};
    stamp.halfLen = 0.3f;
    stamp.halfWidth = 0.1f;
    stamp.amount = 0.75f;
    stamp.brushIndex = 3;
    constexpr uint8_t kExpected[] = {1, 1, 0, 0x7B, 0, 0x0C, 0xFE, 0xD0, 7, 0x7F, 0, 0, 0, 0x7F, 0, 2, 0x3C, 0x14, 0x7D, 3};
    const Bytes written = WriteStamps(std::array{stamp});
    ASSERT_EQ(written.size(), std::size(kExpected));
    for (std::size_t i = 0; i < written.size(); i++) EXPECT_EQ(uint8_t(written[i]), kExpected[i]) << i;

    EXPECT_EQ(WriteStamps(ReadStamps(written)), written);
    // Data that is cut short, from another version, or with a count larger than its content.
    EXPECT_TRUE(ReadStamps(Span(written).first(19)).empty());
    Bytes other = written;
    other[1] = std::byte{0xFF};
    EXPECT_EQ(ReadStamps(other).size(), 1);
    other[0] = std::byte{2};
    EXPECT_TRUE(ReadStamps(other).empty());
}

TEST(CrumpleTest, FoldsAreTheSameOnEveryMachine) {
    EXPECT_EQ(BuckleHash(0, 0, 0), -1);
    for (const Vec3 p : {Vec3{0.3f, -4.2f, 9.9f}, Vec3{-1e30f, 1e30f, 0}}) {
        EXPECT_GE(Buckle(p), -1);
        EXPECT_LE(Buckle(p), 1);
    }
}

}  // namespace game
