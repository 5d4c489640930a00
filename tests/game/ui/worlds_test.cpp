#include "engine/assets/assets.h"
#include "engine/scene/scene_object.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/screens/worlds/build_hud.h"
#include "game/screens/worlds/world_content.h"
#include "game/screens/worlds/worlds_menu.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {

class WorldScreensTest : public ScriptedBackendTest {
protected:
    int Asked(std::string_view function) const {
        return int(
            std::ranges::count_if(requests_, [=](const WebRequest& request) { return request.url.contains(function); }));
    }
};

TEST_F(WorldScreensTest, TheListLeadsOnUntilItsLastPage) {
    BuildWorldPagedQuery query;
    replies_ = {Says(R"({"result":{"worlds":[{"objectId":"a","name":"Mudland"}],"next_page":"two"}})")};
    const auto first = Await(query.Q({}, 1));
    ASSERT_TRUE(first.Success());
    EXPECT_EQ(first.Value().data.at(0)->Title(), "Mudland");
    ASSERT_FALSE(first.Value().next.IsEnd());
    replies_ = {Says(R"({"result":{"worlds":[{"objectId":"b","name":"Dustland"}]}})")};
    const auto last = Await(query.Q(first.Value().next, 1));
    EXPECT_TRUE(AsText(requests_.back().body).contains("two"));
    EXPECT_TRUE(last.Value().next.IsEnd());
}

TEST_F(WorldScreensTest, AWorldIsEnteredWithItsPasswordAndAfterAYesIfItWasClosed) {
    LogIn("ann");
    BuildWorldInfo world;
    world.objectId = "a", world.name = "Mudland", world.hasPassword = true;
    FreeroamWorldsMenu::Enter(world);
    EXPECT_EQ(Popups("cancel"), Texts{"Enter world password"});
    world.hasPassword = false, world.closed = true;
    FreeroamWorldsMenu::Enter(world);
    EXPECT_EQ(Popups("deny"), Texts{"Mudland is closed. Open it again?"});
    EXPECT_EQ(Asked("buildworld_join"), 0);
    world.closed = false;
    FreeroamWorldsMenu::Enter(world);
    Run(0.2);
    EXPECT_EQ(Asked("buildworld_join"), 1);
    Popups();
}

TEST_F(WorldScreensTest, TheMenuGoesWhenThePlayerIsInAWorld) {
    FreeroamWorldsMenu::Open();
    Run(0.3);
    EXPECT_TRUE(UXMLDialog::IsOpen<FreeroamWorldsMenu>());
    FusionLauncher::connectionStatus = FusionConnectionStatus::Connected;
    Run(0.5);
    FusionLauncher::connectionStatus = FusionConnectionStatus::Disconnected;
    EXPECT_FALSE(UXMLDialog::IsOpen<FreeroamWorldsMenu>());
}

TEST_F(WorldScreensTest, EachSeesWhatTheyMayDoAndWhyNot) {
    auto& hud = Assets::Instantiate<BuildHud>("UI/BuildHud");
    Run(0.2);
    const auto shown = [&] {
        std::string names;
        for (const char* name : {"build-toggle", "build-admin", "build-locked", "build-visitor", "build-unsaved"})
            if (!hud.Root()->Find(name)->Has("hidden")) names += std::string(name).substr(6) + " ";
        return names;
    };
    EXPECT_EQ(shown(), "");
    hud.SetVisitorNotice(true);
    EXPECT_EQ(shown(), "visitor ");
    hud.SetVisitorNotice(false), hud.SetEditToggle(true), hud.SetAdminEntry(true);
    EXPECT_EQ(shown(), "toggle admin ");
    hud.SetUnsavedNotice("The server is full");
    EXPECT_EQ(shown(), "toggle admin unsaved ");
    hud.SetEditing(true);
    EXPECT_EQ(shown(), "unsaved ");
    hud.SetEditing(false), hud.SetUnsavedNotice(""), hud.SetHaltedNotice(true);
    EXPECT_EQ(shown(), "toggle admin locked ");
}

}  // namespace game
