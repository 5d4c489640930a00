#include "tests/game/multiplayer/two_games.h"

#include "engine/net/session/peer.h"
#include "engine/net/session/replica.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/scene/find.h"
#include "game/data/store/truck_damage.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_placement.h"
#include "game/driving/wheels/wheel.h"
#include "game/modes/match/cash_prizes.h"
#include "game/multiplayer/entities/player_data.h"
#include "game/multiplayer/moderation/moderation.h"
#include "game/multiplayer/props/damage_sync.h"
#include "game/multiplayer/props/pushed_props.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "tests/engine/core/logged.h"
#include "tests/game/online/cloud_stand_in.h"

using namespace engine;
using namespace game;

namespace game {
namespace {

constexpr int kHost = 1, kGuest = 2, kBeast = 74, kPickup = 33;

class TogetherTest : public TwoGamesTest {
protected:
    // The guest comes after the host's truck was created, and must ask for its look. The host hears of the guest's truck at
    // once.
    TogetherTest() {
        Enter(false, kBeast, {});
        Enter(true, kPickup, {20, 0, 0});
    }

    NetworkTruck& Own() const { return Checked(isGuest_ ? kGuest : kHost); }
    NetworkTruck& Others() const { return Checked(isGuest_ ? kHost : kGuest); }
    static NetworkTruck& Checked(int player) { return *Ref(TruckOf(player)); }
    static InputBase& Pedals(const NetworkTruck& truck) { return *truck.carController->inputController; }
    static Vec3 Place(const NetworkTruck& truck) { return truck.GetTransform().Position(); }
    static DamageController& Damage(const NetworkTruck& truck) { return *truck.carController->damageController; }
    static void Dent(const Component& whole) {
        whole.Get<DamageTarget>(Where::Below)->DeformMesh({{0, 0.9f, 2}, {0, -1, 0}, {0, -1, 0}, {}, 0.2f});
    }
    static void Spawn(const char* name, Vec3 at = {}) {
        NetworkSession& session = *FusionUtility::Runner();
        session.Spawn(*Assets::Load<SceneObject>(name), at, {}, session.Local());
    }
    static FusionLauncher& Launcher() { return *FusionUtility::instance->fusionLauncher; }
};

TEST_F(TogetherTest, EachSeesTheOthersTruckAndItMovesSmoothly) {
    ASSERT_EQ(NetworkEntity::Players().size(), 2u);
    EXPECT_EQ(Others().truckName, Database::Truck(isGuest_ ? kBeast : kPickup)->displayName);
    ASSERT_TRUE(Others().carController->truckBody && Others().carController->isInit);
    EXPECT_EQ(FusionSessionInfo::TryGetSessionInt(FusionUtility::Runner(), "ActivePlayers"), 2);

    float furthest = 0, roughest = 0;
    Vec3 last = Place(Others()), lastStride;
    for (int frame = 0; frame < 6 * 60; frame++) {
        Pedals(Own()).throttle = frame < 240 ? 0.6f : 0;
        Pedals(Own()).steering = frame < 150 ? 0 : isGuest_ ? 0.15f : -0.15f;
        Play(1 / 60.0);
        const Vec3 stride = Place(Others()) - std::exchange(last, Place(Others()));
        furthest = std::max(furthest, Distance(last, othersTruePosition_));
        roughest = std::max(roughest, Distance(stride, std::exchange(lastStride, stride)));
    }
    EXPECT_GT(Length(last), 40);
    EXPECT_LT(furthest, 2);
    EXPECT_LT(roughest, 0.12f);  // metres by which the truck's movement differs between two frames
}

TEST_F(TogetherTest, WhoeverLeadsPlacesATruckAndAllJumpThere) {
    const Vec3 before = Place(Checked(kHost));
    Others().MoveViaController({0, 1, 300}, {0, 3, 0, 3}, false, true);  // an invalid rotation
    Play(0.4);
    EXPECT_LT(Distance(Place(Checked(kGuest)), {0, 1, 300}), 0.7f);
    EXPECT_GT(Checked(kGuest).GetTransform().Forward().x, 0.99f);
    EXPECT_EQ(Checked(kGuest).teleportTick.Get(), 1);
    EXPECT_LT(Distance(Place(Checked(kHost)), before), 0.5f);  // a guest can't move the host's truck
}

TEST_F(TogetherTest, WhatHangsLooseOnATruckComesAlongWhenItJumps) {
    NetworkTruck& truck = Checked(kGuest);
    Transform& bumper = SceneObject::Create("Bumper").GetTransform();
    bumper.SetPosition(truck.GetTransform().PointToWorld({0, 2.5f, 0}));
    BreakawayPart::Dangle(bumper, *truck.carController->chassis, {.hingeAxis = Vec3::Right(), .breakLoad = kInfinity});
    const auto expectJumpTo = [&](float z) {
        for (int frame = 0; frame < 30; frame++) {
            Play(1 / 60.0);
            ASSERT_LT(Distance(bumper.Position(), Place(truck)), 5) << frame;
        }
        EXPECT_NEAR(Place(truck).z, z, 2);
    };
    Play(0.2);
    if (isGuest_) truck.carController->placement->Respawn({0, 1, 300}, {}, false);
    expectJumpTo(300);
    if (!isGuest_) truck.MoveViaController({0, 1, 500}, Quat::Euler({0, 90, 0}), false, true);
    expectJumpTo(500);
}

TEST_F(TogetherTest, ANameThatOffendsIsTheSameHarmlessOneOnEachScreen) {
    if (isGuest_) NetworkPlayer::local->username = "Big S.h.i.t";
    Play(0.3);
    const NetworkPlayer& guest = *NetworkPlayer::GetPlayer(PlayerRef{kGuest});
    EXPECT_EQ(guest.KnownName().Text(), "Big mud");
    EXPECT_FALSE(guest.HasNumberOf(guest.Account(), guest.KnownName()));
}

TEST_F(TogetherTest, OnlyItsDriverIsHeardAndOnlyWithinRange) {
    NetworkTruck& lent = Checked(kHost);
    if (isGuest_) lent.SetTrickStats({.total = 999});
    Play(0.3);
    EXPECT_EQ(lent.TotalScore(), 0);

    if (!isGuest_) lent.RequestDriver(NetworkPlayer::GetPlayer(PlayerRef{kGuest}));
    Play(0.3);
    if (isGuest_) lent.SetTrickStats({.total = 1450}), Pedals(lent).steering = -1;
    Play(0.3);
    if (isGuest_) Pedals(lent).steering = 1, Pedals(lent).braking = 1.5f;
    Play(0.3);
    EXPECT_EQ(lent.TotalScore(), 1450);
    EXPECT_FLOAT_EQ(lent.steering, -1);
    EXPECT_EQ(lent.braking.Get(), 0);
}

TEST_F(TogetherTest, OthersSeeWhatAComboIsWorthBeforeItLands) {
    if (isGuest_) {
        TrickMachine& tricks = *Own().carController->trickController;
        tricks.total = 50, tricks.score = 100, tricks.multiplier = 3;
        Own().ToggleSetTrickStats(true);
    }
    Play(1);
    EXPECT_EQ(Checked(kGuest).TotalScore(), 50 + 3 * 100);
    EXPECT_EQ(Checked(kGuest).currentMultiplier.Get(), 3);
}

TEST_F(TogetherTest, AGuestCannotPutAnotherTruckUnderTheHostsHands) {
    if (isGuest_) Own().RequestDriver(NetworkPlayer::GetPlayer(PlayerRef{kHost}));
    Play(0.4);
    EXPECT_EQ(Checked(kGuest).driverPlayerRef.Get(), PlayerRef{kHost});
    EXPECT_FALSE(Checked(kGuest).IsDrivenByLocalPlayer());
    if (!isGuest_) EXPECT_EQ(NetworkTruck::local.Get(), &Own());
}

// Nor does the guest's game if somebody has changed it, so that it asks for all that may be asked for.
TEST_F(TogetherTest, AGuestNeitherMovesNorRemovesTheHostsTruck) {
    const Logged complaints;
    const Ref<NetworkTruck> hosts = &Checked(kHost);
    const Vec3 before = Place(*hosts);
    if (isGuest_) {
        hosts->MoveViaController({500, 2, 0}, {}, false, false);
        const Replica& truck = *Replica::Of(*hosts->Network());
        for (uint32_t behaviour = 0; behaviour < 4; behaviour++)
            for (uint32_t call = 0; call < 20; call++)
                truck.peer.Say(wire::Topic::Call,
                               wire::Call{truck.birth.id, behaviour, call, To::Authority, {}, false, {}}.Write());
    }
    Play(1);
    ASSERT_TRUE(hosts);
    EXPECT_LT(Distance(Place(*hosts), before), 2);
}

// Whatever their game and their server say.
TEST_F(TogetherTest, AGuestBansNobodyFromTheHostsSession) {
    if (!isGuest_) FusionUtility::Runner()->SetProperties({{"OwnerObjectId", "anna"}});
    Play(0.4);
    MultiplayerModeration& moderation = *Ref(MultiplayerModeration::instance);
    Task<bool> banning;
    if (isGuest_) {
        CloudStandIn::Install([](std::string, Parse::Map) static -> Task<Response<Parse::Map>> { co_return Parse::Map(); });
        banning = moderation.RequestBanAsync({}, "carl", "", 60);
    }
    Play(1);
    EXPECT_TRUE(banning.Done());
    if (!isGuest_) EXPECT_FALSE(moderation.IsBanned("carl"));
}

TEST_F(TogetherTest, ASwitchedTruckTakesTheOldOnesPlaceAndABotTakesItsOwnAlong) {
    const Ref<NetworkTruck> old = TruckOf(kGuest);
    if (isGuest_) NetworkPlayer::local->SetTruckAsset(*Database::Truck(kBeast)), Own().RPC_RequestTruckSwitch();
    if (!isGuest_) FusionUtility::instance->SpawnNetworkBot().SpawnTruck({-20, 1, 0}, {});
    Play(0.5);
    EXPECT_FALSE(old);
    EXPECT_EQ(Checked(kGuest).truckOID, kBeast);
    EXPECT_NEAR(Place(Checked(kGuest)).x, 20, 0.5);

    const NetworkBot& bot = *NetworkEntity::Bots().front();
    const Ref<NetworkTruck> botsTruck = bot.Truck();
    EXPECT_EQ(bot.username.Get(), "Bot 0");
    botsTruck->DriveAsBot(1, 0, false);
    Play(2);
    EXPECT_GT(Place(*botsTruck).z, 4);
    if (!isGuest_) FusionUtility::Runner()->Despawn(*bot.Network());
    Play(0.3);
    EXPECT_FALSE(botsTruck);
}

TEST_F(TogetherTest, DentsAndLostWheelsShowOnBothUntilItsAuthorityRepairsIt) {
    NetworkTruck& truck = Checked(kHost);
    if (!isGuest_) Dent(truck), Dent(truck), Damage(truck).RemoveWheel(1, true);
    if (isGuest_) truck.rpcRepairTruck(), Damage(truck).RemoveWheel(2, true), Damage(truck).RestoreWheel(2);
    Play(0.3);
    EXPECT_EQ(truck.CurrentDamageHits().size(), 2u);
    EXPECT_TRUE(Damage(truck).wheels[1]->broken);
    EXPECT_FALSE(Damage(truck).wheels[2]->broken);

    if (!isGuest_) Dent(truck), truck.rpcRepairTruck();
    Play(0.3);
    EXPECT_TRUE(truck.CurrentDamageHits().empty());
    EXPECT_FALSE(Damage(truck).wheels[1]->broken);
}

// Each wheel that comes off takes some time, also in the games of the others.
TEST_F(TogetherTest, AGuestWhoLosesAndMendsWheelsWithoutEndHoldsUpNobody) {
    NetworkTruck& truck = Checked(kGuest);
    int lost = 0;
    const Subscription counting = Damage(truck).onWheelDetached.Add([&](int) { lost++; });
    for (int frame = 0; frame < 30; frame++, Play(1 / 60.0))
        for (int i = 0; i < 10 && isGuest_; i++) truck.rpcRepairTruck(), Damage(truck).RemoveWheel(1, true);
    Play(1);
    if (!isGuest_) EXPECT_LE(lost, 3);
    EXPECT_TRUE(Damage(truck).wheels[1]->broken);
}

TEST_F(TogetherTest, ATruckKeepsItsDentsAndALatecomerSeesThemAndWhatHasFailed) {
    if (!isGuest_) Dent(Own()), Own().RPC_RequestTruckSwitch(), Own().carController->Initialise(true);
    Play(0.1);
    EXPECT_EQ(Database::GetTruckDamage(kBeast).has_value(), !isGuest_);
    if (!isGuest_) Damage(Own()).RaiseFailure(TruckFailureId::Wheel, TruckFailureParam::Pack(3, 1), true);
    if (isGuest_) CutGuestsLine();
    Play(2);
    EXPECT_GT(Checked(kHost).Get<DamageTarget>(Where::Below)->Total(), 0);
    EXPECT_TRUE(Damage(Checked(kHost)).wheels[3]->broken);
}

TEST_F(TogetherTest, FailuresOfPartsThatNoTruckHasDoNoHarm) {
    for (int id = 0; id <= kFailureKinds && !isGuest_; id++)
        for (const int param : {-1, 4, 0xFFFF, TruckFailureParam::Pack(7, 1), TruckFailureParam::Pack(0, 0x7FFF)})
            Damage(Own()).onFailure(TruckFailureId(id), param);
    Play(1);
    EXPECT_LT(Length(Place(Checked(kHost))), 20);
}

// Each game has its own copy of the crate. Only the guest's truck touches it, and both games must show it in the same place.
TEST_F(TogetherTest, WhatIsPushedAboutLiesTheSameForBoth) {
    SceneObject& crate = Instantiate(*Assets::Load<SceneObject>("LooseCrate"), {20, 1, 8}, {});
    PushedProps::Begin();
    if (isGuest_) Pedals(Own()).throttle = 0.5f;
    Play(2);
    Pedals(Own()).throttle = 0, Pedals(Own()).braking = 1;  // the truck backs away, and the crate comes to rest
    Play(3);
    const Vec3 moved = crate.GetTransform().Position();
    EXPECT_GT(Distance(moved, {20, 1, 8}), 1);
    // As if the crate had bounced in another direction here, and lay on its side.
    if (!isGuest_) crate.GetTransform().SetPose(moved + Vec3{3, 1, 0}, Quat::Euler({0, 0, 170}));
    Play(0.7);
    EXPECT_LT(Distance(crate.GetTransform().Position(), moved), 0.3f);
    // As if something stood in its way here.
    if (!isGuest_) {
        SceneObject& wall = SceneObject::Create("Wall");
        wall.Add<BoxCollider>().SetSize({1, 20, 20});
        wall.GetTransform().SetPosition(moved + Vec3{2, 0, 0});
        crate.GetTransform().SetPosition(moved + Vec3{4, 0, 0});
    }
    Play(2);
    EXPECT_LT(Distance(crate.GetTransform().Position(), moved), 0.3f);
    PushedProps::End();
}

// As if a truck's copy had hit them on the host's screen only. On their way back, they are in each other's way.
TEST_F(TogetherTest, APileThatHasFallenForOnePlayerOnlyStandsAgain) {
    std::vector<Transform*> pile;
    for (const float height : {1, 3, 5})
        pile.push_back(&Instantiate(*Assets::Load<SceneObject>("LooseCrate"), {50, height, 50}, {}).GetTransform());
    PushedProps::Begin();
    Play(0.5);
    if (!isGuest_) pile[0]->SetPosition({50, 5, 50}), pile[2]->SetPosition({50, 1, 50}), PushedProps::Begin();
    Play(3);
    for (const int i : {0, 1, 2}) EXPECT_LT(Distance(pile[std::size_t(i)]->Position(), {50, 1 + 2.f * i, 50}), 1) << i;
    PushedProps::End();
}

// The guest has pushed the crate before his connection broke. The others push it on, and when he comes back, he must find it
// where they have it.
TEST_F(TogetherTest, WhoComesBackFindsWhatHePushedWhereTheOthersHaveIt) {
    SceneObject& crate = Instantiate(*Assets::Load<SceneObject>("LooseCrate"), {20, 1, 8}, {});
    PushedProps::Begin();
    if (isGuest_) Pedals(Own()).throttle = 0.5f;
    Play(5);
    EXPECT_GT(Distance(crate.GetTransform().Position(), {20, 1, 8}), 1);
    if (isGuest_) CutGuestsLine(), PushedProps::End();
    Play(2);
    if (!isGuest_) crate.GetTransform().SetPosition({50, 1, 50});
    if (isGuest_) FusionUtility::instance->SpawnNetworkPlayer(), PushedProps::Begin();
    Play(2);
    EXPECT_LT(Distance(crate.GetTransform().Position(), {50, 1, 50}), 1.5f);
    PushedProps::End();
}

// Each game has its own copy of the car. When the guest arrives, the car has a dent already, and he adds another one.
TEST_F(TogetherTest, WhatStandsInALevelIsDentedForBothAndForWhoComesLater) {
    if (!isGuest_) Spawn("LevelDamage");
    DamageTarget& car = *Instantiate(*Assets::Load<SceneObject>("Wreck"), {50, 0, 0}, {}).Get<DamageTarget>(Where::Below);
    Play(0.3);
    auto& sync = *Ref(Find::First<NetworkDamageSync>());
    if (!isGuest_) sync.Begin(), Dent(car);
    Play(0.3);
    EXPECT_EQ(car.hits.size(), isGuest_ ? 0u : 1u);
    if (isGuest_) sync.Begin();
    Play(0.5);
    EXPECT_EQ(car.hits.size(), 1u);
    if (isGuest_) Dent(car);
    Play(0.3);
    EXPECT_EQ(car.hits.size(), 2u);
    EXPECT_GT(car.Total(), 0);
    for (int i = 0; isGuest_ && i < 600; i++) Dent(car);  // a flood of messages, which used to block the others' games
    Play(2);
    if (!isGuest_) EXPECT_LT(car.hits.size(), 300u);
    sync.End();
}

// This happens before the next player drives. Messages about things that were sent before that must have no effect.
TEST_F(TogetherTest, ALevelIsPutBackInOrderForBoth) {
    if (!isGuest_) Spawn("LevelDamage");
    SceneObject& crate = Instantiate(*Assets::Load<SceneObject>("LooseCrate"), {20, 1, 8}, {});
    DamageTarget& car = *Instantiate(*Assets::Load<SceneObject>("Wreck"), {50, 0, 0}, {}).Get<DamageTarget>(Where::Below);
    Play(0.3);
    auto& sync = *Ref(Find::First<NetworkDamageSync>());
    PushedProps::Begin(), sync.Begin();
    if (isGuest_) Pedals(Own()).throttle = 0.5f, Dent(car);
    Play(4);
    EXPECT_GT(Distance(crate.GetTransform().Position(), {20, 1, 8}), 1);
    EXPECT_EQ(car.hits.size(), 1u);
    if (isGuest_) Pedals(Own()).throttle = 0, Own().MoveViaController({20, 1, -40}, {}, false, true);
    Play(1);
    const int tick = FusionUtility::Runner()->Tick();
    PushedProps::Restore(tick), sync.Restore(tick);
    Play(2);
    EXPECT_LT(Distance(crate.GetTransform().Position(), {20, 1, 8}), 0.5f);
    EXPECT_TRUE(car.hits.empty());
    PushedProps::End(), sync.End();
}

TEST_F(TogetherTest, EachWritesOnlyHisOwnDataOfAMode) {
    Spawn("Multiplayer/FreestylePlayerData");
    Play(0.3);
    std::vector<int> told;
    const Subscription listening =
        NetworkFreestylePlayerData::onOvertimeChanged.Add([&](PlayerRef player, bool) { told.push_back(player.number); });
    if (isGuest_)
        for (const int player : {kHost, kGuest}) NetworkFreestylePlayerData::TryGetData({player})->SetOvertime(true);
    Play(0.3);
    EXPECT_EQ(told, std::vector{kGuest});
}

TEST_F(TogetherTest, TheGuestInheritsTheSessionAndClearsTheHostAway) {
    if (!isGuest_) Pedals(Own()).throttle = 1;
    Play(0.3);
    if (!isGuest_) Launcher().LeaveSession();
    Play(0.5);
    EXPECT_EQ(NetworkEntity::entities.empty(), !isGuest_);
    if (!isGuest_) return;
    // In a match, the truck of a player who has left stays, and rolls until it stops.
    EXPECT_FALSE(Others().driverPlayerRef.Get());
    EXPECT_EQ(Pedals(Others()).throttle, 0);
    const Ref<NetworkTruck> left = &Others();
    FusionSessionInfo::Current()->ResetRoomState();
    Frame();
    EXPECT_EQ(FusionSessionInfo::Current()->Stage(), MultiplayerStage::Room);
    EXPECT_EQ(NetworkEntity::Players().size(), 1u);
    EXPECT_FALSE(left);
}

TEST_F(TogetherTest, AGuestWhoseLineBreaksComesBack) {
    if (isGuest_) CutGuestsLine();
    Play(2);
    EXPECT_EQ(FusionLauncher::connectionStatus, FusionConnectionStatus::Connected);
    if (isGuest_) FusionUtility::instance->SpawnNetworkPlayer();
    Play(0.5);
    EXPECT_TRUE(Checked(kHost).IsTruckBuilt());
    EXPECT_EQ(std::ranges::count_if(NetworkEntity::Players(), &NetworkPlayer::IsSuperseded), 1);
    EXPECT_TRUE(NetworkPlayer::GetPlayer(PlayerRef{kGuest})->IsOwnedByPlayer());
}

TEST_F(TogetherTest, WhoDropsOutOfTheResultsAndComesBackIsPaidOnce) {
    const NetworkId match = Checked(kHost).Network()->Id(), next = Checked(kGuest).Network()->Id();
    const auto award = [](NetworkId id, int cash) {
        return MultiplayerCashPrizes::Award(*FusionUtility::Runner(), id, cash);
    };
    const int cash = Database::profile->cash();
    award(match, 500);
    if (isGuest_) CutGuestsLine();
    Play(2);
    EXPECT_EQ(award(match, 500), 500) << "the results still say what was won";
    EXPECT_EQ(Database::profile->cash(), cash + 500);
    award(next, 300);
    EXPECT_EQ(Database::profile->cash(), cash + 800) << "the next match pays, too";
}

// The object from before the line broke belonged to the host meanwhile. Whoever joins would take it for the player, who then
// never gets ready.
TEST_F(TogetherTest, WhoeverCameBackAndThenInheritsTheSessionIsInTheRoomOnce) {
    if (isGuest_) CutGuestsLine();
    Play(2);
    if (isGuest_) FusionUtility::instance->SpawnNetworkPlayer();
    Play(0.5);
    if (!isGuest_) Launcher().LeaveSession();
    Play(0.5);
    if (!isGuest_) return;
    FusionSessionInfo::Current()->ResetRoomState();
    Frame();
    ASSERT_EQ(NetworkEntity::Players().size(), 1u);
    EXPECT_EQ(NetworkEntity::Players()[0], NetworkPlayer::local.Get());
}

// The host has inherited the guest's old object, and then lost the lead. Everybody would wait for that object's truck.
TEST_F(TogetherTest, WhoNoLongerLeadsClearsAwayWhatTheyHaveInherited) {
    if (isGuest_) CutGuestsLine();
    Play(2);
    if (isGuest_) FusionUtility::instance->SpawnNetworkPlayer();
    Play(0.5);
    ASSERT_EQ(NetworkEntity::Players().size(), 3u);
    if (!isGuest_) FusionUtility::Runner()->MakeMaster({kGuest});
    Play(0.5);
    ASSERT_EQ(FusionUtility::Runner()->IsMaster(), isGuest_);
    FusionSessionInfo::Current()->ResetRoomState();
    Play(0.3);
    EXPECT_EQ(NetworkEntity::Players().size(), 2u);
}

}  // namespace
}  // namespace game
