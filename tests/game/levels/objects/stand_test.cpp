#include "engine/net/web.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "game/data/records/database_assets.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/parts/truck_body.h"
#include "game/framework/util/budgets.h"
#include "game/screens/collection/stand/truck_display_data.h"
#include "tests/engine/core/logged.h"
#include "tests/game/levels/objects/props_fixture.h"

using namespace engine;

namespace game {

class TruckStand : public PropsTest {
protected:
    void SetUp() override {
        PropsTest::SetUp();
        DatabaseAssets::Apply();
    }
    static TruckDisplayData& NewStand(Vec3 at = {}) { return Put<TruckDisplayData>("Buildings/truck_stand", at); }
    static void Change(TruckDisplayData& stand) { stand.Apply(BaseInspectableData::ApplyChangeReason::Inspector), Frame(); }
};

TEST_F(TruckStand, ShowsATruckOfThePlayersAndKeepsItUntilAnotherIsSaved) {
    TruckAsset &own = *DatabaseAssets::AllTrucks[5], &other = *DatabaseAssets::AllTrucks[9];
    for (TruckAsset* truck : DatabaseAssets::AllTrucks) truck->unlocked = truck == &own;
    TruckDisplayData& stand = NewStand();
    EXPECT_EQ(stand.displayName, own.displayName);

    const Ref<TruckRoot> first = stand.SpawnedTruck();
    ASSERT_TRUE(first);
    stand.GetTransform().SetPosition({30, 0, 0});
    Change(stand);
    EXPECT_EQ(stand.SpawnedTruck(), first.Get());
    EXPECT_NEAR(first->GetTransform().Position().x, 30, 0.5);

    Instantiate(stand.GetObject());
    SerializationHelper::LoadDataFromPropertyMaps(
        stand.GetObject(), {{"truck_display_data", {{"chassis", other.chassis}, {"body", other.body}}}});
    Frame();
    EXPECT_FALSE(first);
    EXPECT_EQ(stand.SpawnedTruck()->truckInfo->body, other.body);
    EXPECT_EQ(Find::All<TruckRoot>().size(), 2u) << "one on the stand, one on its copy";
}

TEST_F(TruckStand, WhatCannotBeBuiltIsAWarning) {
    TruckDisplayData& stand = NewStand();
    Logged logged(false);
    stand.rewardDataBase64 = "?!";
    Change(stand);
    EXPECT_TRUE(stand.SpawnedTruck());
    EXPECT_TRUE(logged.messages.contains("not valid base64"));
    stand.body = "../Props/Obstacles/cone";
    Change(stand);
    EXPECT_FALSE(stand.SpawnedTruck());
    EXPECT_TRUE(logged.messages.contains("[TruckDisplayData] Spawn failed"));
}

TEST_F(TruckStand, ALevelsLiveryIsFetchedOnceAndFromOurOwnServersAlone) {
    std::vector<std::string> asked;
    Image picture{.width = 1, .height = 1, .bytes = Bytes(4)};
    const Subscription server = Web::Answer([&](const WebRequest& request) {
        asked.push_back(request.url);
        return WebReply{.body = WritePng(picture)};
    });
    Web::Trust("https://files.test");
    TruckDisplayData& stand = NewStand();
    const TruckRoot* const truck = stand.SpawnedTruck();
    stand.liveryUrlOverride = " https://files.test/flames.png ";
    Change(stand), Change(stand);
    const Renderer& body = *truck->truckBody->Get<MeshRenderer>(Where::Below);
    const auto livery = [&] { return body.Overrides().Get<const Texture*>(Property{"_MainTex"}); };
    for (int frame = 0; frame < 5000 && !livery(); frame++) Frame();
    EXPECT_TRUE(livery());
    EXPECT_EQ(asked, std::vector<std::string>{"https://files.test/flames.png"});
    EXPECT_EQ(stand.SpawnedTruck(), truck);

    // If the picture came from any address, its owner would learn who opens the level. And a large picture takes hundreds of
    // megabytes.
    const Texture* const flames = livery();
    picture = {.width = 8000, .height = 1, .bytes = Bytes(8000 * 4)};
    for (const char* url : {"https://stranger.test/a.png", "https://files.test/large.png"}) {
        stand.liveryUrlOverride = url;
        Change(stand);
        Run(1);
    }
    EXPECT_EQ(asked.back(), "https://files.test/large.png");
    EXPECT_EQ(asked.size(), 2u);
    EXPECT_EQ(livery(), flames);
}

TEST_F(TruckStand, ALevelHasRoomForSoManyTrucksThatMove) {
    const std::size_t most = Budgets::kMovingTrucks.most;
    std::vector<TruckDisplayData*> stands;
    for (std::size_t i = 0; i < most + 2; i++) {
        stands.push_back(&NewStand({float(i % 6) * 12, 0, float(i / 6) * 12}));
        stands.back()->physicsEnabled = true;
        Change(*stands.back());
    }
    EXPECT_EQ(std::ranges::count_if(stands, [](auto* stand) { return stand->SpawnedTruck()->isInit; }), int(most));
}

TEST_F(TruckStand, WithPhysicsItsTruckStandsOnItsSpringsAndIsBackAfterTheRun) {
    TruckDisplayData& stand = NewStand();
    stand.physicsEnabled = true;
    Change(stand);
    const Ref<TruckRoot> truck = stand.SpawnedTruck();
    Run(3);
    for (const Ref<Wheel>& wheel : truck->allWheels) EXPECT_TRUE(wheel->contact.onGroundDown);
    EXPECT_LT(Length(truck->chassis->Velocity()), 0.3f);
    EXPECT_LT(Length(truck->chassis->GetTransform().Position() * Vec3{1, 0, 1}), 1.5f);
    truck->chassis->SetVelocity({0, 0, 20});
    Run(1);
    RuntimeEditorPlayMode::NotifyWantsToResetPlayModeChanges();
    Run(3);
    EXPECT_FALSE(truck);
    const Ref<TruckRoot> second = stand.SpawnedTruck();
    EXPECT_TRUE(second->isInit) << "it can be pushed in the next run, too";
    EXPECT_LT(Length(second->chassis->GetTransform().Position() * Vec3{1, 0, 1}), 1.5f);
    EndRun();
    EXPECT_FALSE(second);
    Destroy(&stand.GetObject());
    Frame(), Frame();
    EXPECT_TRUE(Find::All<TruckRoot>().empty());
}

TEST_F(TruckStand, ATruckThatWasRammedIsWholeInTheNextRun) {
    TruckDisplayData& stand = NewStand();
    Change(stand);
    const Ref<TruckRoot> truck = stand.SpawnedTruck();
    RuntimeEditorPlayMode::NotifyWantsToResetPlayModeChanges();
    Run(1);
    EXPECT_TRUE(truck) << "nobody has touched it";
    truck->Get<DamageTarget>(Where::Below)->DeformMesh({{}, Vec3::Forward(), {}, {}, 0.3f});
    RuntimeEditorPlayMode::NotifyWantsToResetPlayModeChanges();
    Run(1);
    EXPECT_FALSE(truck);
    EXPECT_TRUE(stand.SpawnedTruck());
}

}  // namespace game
