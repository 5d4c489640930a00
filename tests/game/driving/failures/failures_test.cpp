#include <fmt/format.h>

#include "engine/scene/find.h"
#include "game/driving/failures/effects/oil_deposits.h"
#include "game/driving/failures/failure_kinds.h"
#include "game/driving/failures/failure_module.h"
#include "game/driving/failures/long_ago.h"
#include "game/driving/failures/mechanical_failures.h"
#include "game/driving/failures/wreckage.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/framework/scene/layers.h"
#include "game/shell/game_mode_machine.h"
#include "tests/game/driving/damage/damage_fixture.h"

namespace game {
namespace {

using Id = TruckFailureId;

class FailuresTest : public DamageTest {
protected:
    FailuresTest() {
        damage_.failuresEnabled = false;  // only the failures that a test causes itself
        Run(0.5);
    }

    void Fail(Id id, int point, int stage) { damage_.RaiseFailure(id, TruckFailureParam::Pack(point, stage), true); }
    void FailAll(int point) {
        for (int kind = kFailureKinds; kind-- > 0;)
            for (int stage = 0; stage < kFailureKindTable[kind].stages && Id(kind) != Id::AxleOff; stage++) {
                Fail(Id(kind), point % kFailureKindTable[kind].points, stage);
                Run(0.05);
            }
    }
    Wheel& WheelAt(int corner) const { return *damage_.wheels[corner]; }

    // Accelerates, turns and brakes. Returns where the truck ends up.
    Vec3 Drive() {
        InputBase& driver = *truck_.inputController;
        driver.throttle = 0.01f;  // leaves reverse gear
        truck_.Respawn({0, 1, 0}, {}, false);
        Run(1);
        driver.throttle = 0;
        for (int twice = 0; twice < 2; twice++) {  // until all has settled
            truck_.Respawn({0, 1, 0}, {}, false);
            truck_.drivetrain->engineAngularVelo = 0;
            Run(3);
        }
        driver.throttle = 1;
        Run(2);
        driver.steering = 0.4f;
        Run(1);
        driver.throttle = driver.steering = 0;
        driver.braking = 1;
        Run(1);
        driver.braking = 0;
        return truck_.GetTransform().Position();
    }

    // All values of the truck that a failure can change, and that driving doesn't.
    std::string Describe() const {
        std::string text;
        for (const Ref<Wheel>& w : damage_.wheels)
            text += fmt::format("{} {} {} {} {} {} {} {} {} {} {} {} {} {} {}\n", w->radius, w->gripMaterial,
                                w->maxSteeringAngle, w->rollingFrictionCoefficient, w->suspensionRate, w->bumpStopLenght,
                                w->damageSuspensionBounceScale, w->damageBrakeTorqueScale, w->damageDifferentialTorqueScale,
                                w->driveTorqueScale, w->damageSteeringOffset, w->damageHandbrake, w->damageRaycastOffset,
                                w->rimRide, w->broken);
        std::vector<std::string> lines;
        for (const Transform* place : truck_.GetAll<Transform>(Where::Below, Inactive::Include)) {
            const SceneObject& object = place->GetObject();
            std::string line = fmt::format("{} {} {}", place->Name(), object.ActiveSelf(), object.Layer());
            if (const auto* filter = place->Get<MeshFilter>(); filter && filter->SharedMesh())
                line += filter->SharedMesh()->Name();
            if (const auto* collider = place->Get<Collider>()) line += fmt::format(" solid {}", collider->Enabled());
            if (const auto* renderer = place->Get<MeshRenderer>()) {
                line += fmt::format(" drawn {}", renderer->Enabled());
                for (const void* material : renderer->SharedMaterials()) line += fmt::format(" {}", material);
            }
            if (place->Name() == "Tyre" || place->Name() == "Front") {
                const Quat turn = place->LocalRotation();
                const Vec3 size = place->LocalScale();
                line += fmt::format(" {} {} {} {} {} {}", turn.x, turn.y, turn.z, place->LocalPosition().y, size.x, size.z);
            }
            lines.push_back(line);
        }
        std::ranges::sort(lines);
        for (const std::string& line : lines) text += line + "\n";
        return text + fmt::format("{} bodies", Find::All<Body>().size());
    }
};

TEST_F(FailuresTest, EachIsFeltAndLeavesNoTraceAfterARepair) {
    Drive();
    const Vec3 sound = Drive();
    const std::string before = Describe();
    for (int kind = 0; kind < kFailureKinds; kind++) {
        SCOPED_TRACE(kFailureKindTable[kind].name);
        const Id id = Id(kind);
        truck_.Respawn({0, 1, 0}, {}, false);
        for (int stage = 0; stage < kFailureKindTable[kind].stages; stage++) {
            Fail(id, 0, stage);
            Run(0.2);
        }
        EXPECT_TRUE(damage_.NeedsRepair());
        const float felt = Distance(Drive(), sound);
        if (id != Id::OilLeak) EXPECT_GT(felt, 0.2f);  // an oil leak only shows its effect later
        damage_.ResetFailures();
        const float left = Distance(Drive(), sound);
        EXPECT_LT(left, 0.05f);
        EXPECT_TRUE(damage_.GetLatchedFailures().empty());
        ASSERT_EQ(Describe(), before);
    }
}

TEST_F(FailuresTest, AllAtOnceOnOneCornerAreRepairedToo) {
    const std::string before = Describe();
    for (const int corner : {1, 2, 3}) {
        truck_.inputController->throttle = 0.5f;
        const LongAgo longAgo(corner == 3);
        FailAll(corner);
        Fail(Id::AxleOff, corner / 2, 0);
        Run(0.5);
        damage_.ResetFailures();
        Frame();
        ASSERT_EQ(Describe(), before);
    }
}

TEST_F(FailuresTest, CutsOfTheSteeringLockMultiplyAndAllGo) {
    const std::string before = Describe();
    const float lock = WheelAt(0).maxSteeringAngle;
    truck_.inputController->throttle = 0.5f;
    for (const Id id : {Id::LockedWheel, Id::Wheel, Id::AxleBend, Id::TireOff, Id::TireDeflate}) Fail(id, 0, 0);
    EXPECT_FLOAT_EQ(WheelAt(0).maxSteeringAngle, lock * 0.4f * 0.5f);
    Run(2);
    damage_.ResetFailures();
    EXPECT_EQ(Describe(), before);
}

TEST_F(FailuresTest, ATruckThatGoesTakesItsDebrisAlong) {
    FailAll(0);
    Run(0.5);
    Destroy(&truck_.GetObject());
    Run(0.1);
    EXPECT_EQ(Find::All<Body>().size(), 0u);
}

TEST_F(FailuresTest, ALateComerRebuildsThemFromTheListAndNonsenseChangesNothing) {
    FailAll(3);
    const auto list = damage_.GetLatchedFailures();
    DamageController& other = *NewTruck({30, 0, 0}).damageController;
    for (int kind = 0; kind < 256; kind++)
        if (kind >= kFailureKinds || kFailureKindTable[kind].points > 2 || Id(kind) == Id::Driveshaft ||
            Id(kind) == Id::AxleOff)
            for (const int param : {12, 0xFFFF, -1}) other.ApplyFailure(Id(kind), param);
    EXPECT_TRUE(other.GetLatchedFailures().empty());

    const std::size_t lying = Find::All<Wreckage>().size();
    for (int twice = 0; twice < 2; twice++) other.ApplyLatchedFailures(list);
    Frame();
    EXPECT_EQ(Find::All<Wreckage>().size(), lying) << "nothing breaks off anew";
    const auto rebuilt = other.GetLatchedFailures();
    for (const TruckFailure& failure : rebuilt)
        EXPECT_TRUE(std::ranges::any_of(
            list, [&](const auto& known) { return known.id == failure.id && known.param == failure.param; }));
    EXPECT_EQ(rebuilt.size(), list.size());
}

TEST_F(FailuresTest, WhatCannotBeSentIsAppliedHere) {
    bool connected = true;
    damage_.onFailure = [&](Id, int) { return connected; };
    Fail(Id::Engine, 0, 1);
    EXPECT_TRUE(damage_.GetLatchedFailures().empty());
    connected = false;
    Fail(Id::Engine, 0, 2);
    EXPECT_EQ(truck_.drivetrain->damagePowerScale, 0);
}

TEST_F(FailuresTest, ADamagedRackPullsToItsSideByItself) {
    Fail(Id::SteeringRack, 0, 1);
    Fail(Id::SteeringRack, 1, 1);
    truck_.inputController->throttle = 0.5f;
    Run(4);
    EXPECT_LT(truck_.GetTransform().Position().x, -1);
}

TEST_F(FailuresTest, AShudderNeitherGivesDriveBackNorSavesTheOtherShaft) {
    const Drivetrain& drive = *truck_.drivetrain;
    Fail(Id::Driveshaft, 0, 0);
    while (!drive.driveFrontCut()) Frame();
    Fail(Id::Driveshaft, 1, 1);
    EXPECT_TRUE(drive.driveRearCut());
    EXPECT_EQ(drive.driveFrontScale, 1.6f);

    Fail(Id::AxleOff, 0, 0);
    for (int frame = 0; frame < 120; frame++) {
        Frame();
        ASSERT_TRUE(drive.driveFrontCut());
    }
}

TEST_F(FailuresTest, TheSecondShaftThatSnapsStillLetsItCrawl) {
    for (const int axle : {0, 1}) Fail(Id::Driveshaft, axle, 1);
    EXPECT_FALSE(truck_.drivetrain->driveRearCut());
    EXPECT_EQ(truck_.drivetrain->driveRearScale, 0.4f);
}

TEST_F(FailuresTest, AFlappingWheelTearsOffAndComesBack) {
    const std::string before = Describe();
    Fail(Id::LinkRod, 1, 3);
    truck_.inputController->throttle = 0.6f;
    for (int second = 0; second < 31 && !WheelAt(1).broken; second++) Run(1);
    EXPECT_TRUE(WheelAt(1).broken);
    damage_.ResetFailures();
    Frame();
    EXPECT_EQ(Describe(), before);
}

TEST_F(FailuresTest, AWheelThatIsPutBackAtOnceDoesNotJamAgainstTheBody) {
    Run(2);
    const float height = truck_.GetTransform().Position().y;
    Fail(Id::Wheel, 0, 1);
    Run(0.1);
    damage_.ResetFailures();
    Run(3);
    EXPECT_NEAR(truck_.GetTransform().Position().y, height, 0.01f);
}

TEST_F(FailuresTest, HangingPartsFollowARespawn) {
    Fail(Id::LinkRod, 0, 1);
    Run(0.5);
    truck_.Respawn({200, 1, 0}, {}, false);
    Run(0.5);
    for (const Body* body : Find::All<Body>())
        EXPECT_NEAR(body->GetTransform().Position().x, 200, 4) << body->GetObject().Name();
}

TEST_F(FailuresTest, OilPoolsUnderAStandingTruckAndTheOldestSplatsGo) {
    const auto count = [](std::string_view name) {
        return std::ranges::count_if(Find::All<MeshRenderer>(),
                                     [&](const auto* each) { return each->GetObject().Name() == name; });
    };
    Fail(Id::OilLeak, 0, 1);
    Run(3);
    EXPECT_EQ(count("OilPool"), 1);
    EXPECT_LT(damage_.engineOilFraction, 0.97f);
    truck_.inputController->throttle = 1;
    Run(3);
    EXPECT_GT(count("OilSplat"), 5);
    damage_.ResetFailures();
    EXPECT_EQ(damage_.engineOilFraction, 1);
    EXPECT_GE(count("OilPool"), 1);

    for (int i = 0; i < OilDeposits::MaxDecals; i++) OilDeposits::SpawnSplat({.point = {}, .normal = Vec3::Up()}, 1);
    Frame();
    EXPECT_EQ(count("OilPool"), 0);
    EXPECT_EQ(count("OilSplat"), OilDeposits::MaxDecals);
}

TEST_F(FailuresTest, HardDrivingBreaksSomethingButNotInItsFirstHalfMinute) {
    damage_.failuresEnabled = true;
    const auto thrash = [&](int seconds) {
        for (int second = 0; second < seconds; second++) {
            truck_.inputController->throttle = 1;
            truck_.inputController->steering = second % 4 ? 0 : 0.5f;
            if (truck_.GetTransform().Up().y < 0.5f) truck_.Respawn();
            Run(1);
        }
    };
    thrash(29);
    EXPECT_TRUE(damage_.GetLatchedFailures().empty());
    thrash(120);
    EXPECT_FALSE(damage_.GetLatchedFailures().empty());
}

// Tests the failures' modules with given values. The truck has been driven hard for long enough to allow the first failures.
class StrainTest : public FailuresTest {
protected:
    StrainTest() {
        damage_.failuresEnabled = true;
        damage_.failureProneness = 0;
        truck_.drivetrain->SetEnabled(false);
        Rev(35, 0.96f, 180);
        damage_.failureProneness = 1000;  // the highest proneness. It is limited to 2.5
        damage_.onFailure = [this](Id id, int param) {
            raised_ = TruckFailure{uint8_t(id), param};
            return true;
        };
    }
    void Rev(double seconds, float share, float torque = 0) {
        const Subscription steps = Loop::Add(Stage::Physics, 0, [&] { damage_.DriveSample(share, torque); });
        Run(seconds);
    }

    std::optional<TruckFailure> raised_;
};

struct Blow {
    Id id;
    TruckImpact harmless, harmful;
    int point;
};
class BlowTest : public StrainTest, public testing::WithParamInterface<Blow> {};

TEST_P(BlowTest, OnlyTheRightKindBreaksIt) {
    const auto strike = [&](TruckImpact impact) {
        impact.point = truck_.GetTransform().PointToWorld(impact.point);
        damage_.GetModule(GetParam().id)->OnImpact(impact);
    };
    strike(GetParam().harmless);
    ASSERT_FALSE(raised_);
    damage_.wheelDamage.fill(5);
    for (int tries = 0; tries < 20 && !raised_; tries++) strike(GetParam().harmful);
    ASSERT_TRUE(raised_);
    EXPECT_EQ(Id(raised_->id), GetParam().id);
    EXPECT_EQ(TruckFailureParam::Point(raised_->param), GetParam().point);
}

constexpr int kWall = 19, kGround = 10;
TruckImpact Hit(float power, int corner, int layer = kGround, Vec3 point = {}, Vec3 normal = {}) {
    TruckImpact impact;
    impact.power = power, impact.wheelIndex = corner, impact.layer = layer, impact.point = point, impact.normal = normal;
    impact.offAxisLoad = 0.5f;
    return impact;
}
TruckImpact Strike(float power, int corner) {
    TruckImpact impact = Hit(power, corner);
    impact.axleStrike = true, impact.axleIndex = corner / 2;
    return impact;
}

INSTANTIATE_TEST_SUITE_P(
    Failures, BlowTest,
    testing::Values(Blow{Id::Suspension, Hit(3, 2), Hit(12, 2), 2}, Blow{Id::LinkRod, Hit(0.2f, 3), Hit(0.6f, 3), 3},
                    Blow{Id::LockedWheel, Hit(1.9f, 0), Hit(5, 1), 1}, Blow{Id::Engine, Hit(50, 0), Hit(10, -1), 0},
                    Blow{Id::TireOff, Hit(1, 1), Hit(8, 1), 1}, Blow{Id::TireDeflate, Hit(2, 2), Hit(2, 2, kWall), 2},
                    Blow{Id::OilLeak, Hit(20, -1, kGround, {}, Vec3::Right() + Vec3::Forward()),
                         Hit(20, -1, kGround, {}, Vec3::Up()), 0},
                    Blow{Id::AxleBend, Hit(9, 1), Strike(1, 1), 1}, Blow{Id::Differential, Hit(9, 3), Strike(3, 3), 3},
                    Blow{Id::SteeringRack, Hit(9, 2, kWall), Hit(2, 1, kWall), 1},
                    Blow{Id::ChassisTwist, Hit(10, -1, kWall, {0.3f, 0, 2}), Hit(10, -1, kWall, {-0.5f, 0, 2}), 1}),
    [](const auto& info) { return std::to_string(int(info.param.id)); });

TEST_F(StrainTest, PowerOnWheelsThatSpinAwayOrBrakingAtSpeedWearsOutWhatBearsIt) {
    // Repeats a step with these wheel speeds and this torque until the part fails.
    const auto strain = [&](Id id, float leftSpin, float rightSpin, float torque) {
        damage_.ResetFailures();
        damage_.failureProneness = 0;
        truck_.inputController->braking = 0;
        Rev(35, 0.96f, 180);
        damage_.failureProneness = 1000;
        truck_.inputController->braking = id == Id::BrakeFade;
        raised_.reset();
        const Subscription steps = Loop::Add(Stage::Physics, 0, [&] {
            if (raised_) return;  // the wheels must rest, since the truck would drive off otherwise
            WheelAt(2).angularVelocity = leftSpin, WheelAt(3).angularVelocity = rightSpin;
            if (torque > 0) damage_.DriveSample(0.5f, torque);
            else damage_.WheelSample(WheelAt(3));
            WheelAt(2).angularVelocity = WheelAt(3).angularVelocity = 0;
        });
        Run(2);
        EXPECT_TRUE(raised_ && Id(raised_->id) == id) << kFailureKindTable[int(id)].name;
        return raised_ ? TruckFailureParam::Point(raised_->param) : -1;
    };
    EXPECT_EQ(strain(Id::Differential, 0, 20, 180), 3);
    EXPECT_EQ(strain(Id::Driveshaft, 20, 20, 180), 1);
    EXPECT_EQ(strain(Id::TireOff, 0, 20, 0), 3);
    EXPECT_EQ(strain(Id::BrakeFade, 0, 5.5f, 0), 3);
}

TEST_F(StrainTest, TheLimiterIsHarmlessAtFirstAndThenCooksTheEngine) {
    Rev(2.3, 1);
    EXPECT_EQ(damage_.engineHealth, 800);
    Rev(5.2, 1);
    EXPECT_NEAR(damage_.engineHealth, 800 - 5 * 17.5f * 2.5f, 5);
    Rev(1, 0.5f);
    EXPECT_NEAR(damage_.engineHealth, 800 - 5 * 17.5f * 2.5f + 40, 5);
    EXPECT_TRUE(raised_ && Id(raised_->id) == Id::Engine && raised_->param == 0);
}

TEST_F(DamageTest, WhereAMatchOrALeagueHasDecidedThePlayersOwnSettingIsNotAsked) {
    struct Match final : GameModeBase {
        Match() : GameModeBase("Match") {}
        std::optional<bool> FailureRule() const override { return rule; }
        std::optional<bool> rule;
    };
    const auto match = std::make_shared<Match>();
    SceneObject::Create("Machine").Add<GameModeMachine>().mode = match;
    EXPECT_FALSE(MechanicalFailures::ActiveForLocalPlayer()) << "off at first";
    match->rule = true;
    EXPECT_TRUE(MechanicalFailures::ActiveForLocalPlayer());
}

}  // namespace
}  // namespace game
