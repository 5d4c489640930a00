// What players see of free roam besides the level: display, compass and map. `Display.txt`, `Compass.txt` and `Map.txt` in `matches`
// hold all texts and buttons at each point of an evening.
#include <fmt/format.h>

#include <algorithm>

#include "engine/physics/collider.h"
#include "engine/render/camera.h"
#include "engine/scene/layers.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/survey.h"
#include "game/driving/factory/cameras.h"
#include "game/modes/roam/fireworks.h"
#include "game/modes/roam/winner_camera.h"
#include "game/screens/roam/freeroam_hud.h"
#include "game/screens/roam/freeroam_map.h"
#include "tests/game/framework/ui/widget_stage.h"
#include "tests/game/roam/on_record.h"
#include "tests/game/tour_step.h"

using namespace engine;

namespace game {
namespace {

using View = FreeroamHudView;
using Stage = View::Stage;

class RoamDisplaysTest : public WidgetStage {
protected:
    void Look(std::string_view when) {
        Run(0.3);
        seen_ += fmt::format("\n{}\n", when);
        std::vector<std::string> all = ui::FindTexts();
        for (const ui::Pressable& one : ui::FindPressables()) all.push_back("[" + one.name + "]");
        std::ranges::sort(all);
        for (std::string& one : all) {
            std::ranges::replace(one, '\n', ' ');
            if (!one.empty()) seen_ += "  " + one + "\n";
        }
    }
    std::function<void()> Tell(std::string what) {
        return [this, what] { seen_ += "  -> " + what + "\n"; };
    }

    std::string seen_;
};

std::vector<View::Row> Rows(int count, int self) {
    static constexpr const char* kNames[] = {"Dan", "Eve", "Fox", "Gil", "Hal", "Ida", "Joe"};
    std::vector<View::Row> rows;
    for (int i = 0; i < count; i++)
        rows.push_back(
            {.rank = i + 1, .name = i == self ? "Ann" : kNames[i], .value = std::to_string(90 - i), .isSelf = i == self});
    return rows;
}

TEST_F(RoamDisplaysTest, TellAnEventFromItsInvitationToTheFireworks) {
    auto& hud = Assets::Instantiate<FreeroamHudController>("UI/FreeroamHud");
    hud.onJoin = Tell("joins"), hud.onFireworks = Tell("fires");
    hud.onMap = Tell("opens the map"), hud.onTruck = Tell("changes trucks");
    while (!hud.IsReady()) Frame();
    View view{.kind = "Tag", .title = "Tag", .objective = "Ram somebody.", .win = "Most points win.", .secondsLeft = 3};
    const auto show = [&](Stage stage, float seconds, std::string_view when) {
        view.stage = stage, view.secondsLeft = seconds;
        hud.Show(view);
        Run(0.1);
        hud.Show(view);
        Look(when);
    };
    show(Stage::None, 0, "Nothing goes on");
    show(Stage::Announce, 3, "An event is announced");
    show(Stage::Joining, 12, "It can be joined");
    Do("click", {"ev-dismiss-btn"});
    show(Stage::Joining, 10, "Ann doesn't want to");
    view.standings = Rows(3, -1), view.status = "Dan is IT";
    show(Stage::Countdown, 4, "It begins without her");
    show(Stage::Active, 75, "She looks on");
    view.showsWinner = true;
    show(Stage::Results, 8, "Dan has won");
    show(Stage::None, 0, "It is over");
    view.showsWinner = false;

    show(Stage::Announce, 3, "The next event is announced");
    show(Stage::Joining, 12, "She can join this one");
    Do("click", {"ev-join-btn"});
    view.takesPart = true, view.joined = 2;
    show(Stage::Joining, 9, "She is in");
    view.standings = Rows(7, 6), view.status = "You're IT", view.round = 2, view.rounds = 3;
    show(Stage::Countdown, 5, "Get ready");
    show(Stage::Countdown, 2, "Two");
    show(Stage::Active, 75, "She is the last of seven");
    view.standings = Rows(4, 1), view.rounds = 0;
    view.standings[2].isAway = true;
    Run(1);
    show(Stage::Active, 9, "Three have left, one has lost the line");
    view.showsWinner = view.winsCount = true, view.result = "12 PTS";
    show(Stage::Results, 8, "She has lost");
    view.standings = Rows(4, 0), view.hasWon = true;
    show(Stage::Results, 7, "She has won");
    Do("click", {"fireworks-btn"});
    Look("She has fired");
    Run(2);
    Look("She may again");
    view.showsWinner = view.hasWon = false;
    show(Stage::Results, 5, "Nobody has won");
    ExpectAsOnRecord("Display", seen_);
}

TEST_F(RoamDisplaysTest, TheCompassPointsToWhereTheyAre) {
    auto& hud = Assets::Instantiate<FreeroamHudController>("UI/FreeroamHud");
    while (!hud.IsReady()) Frame();
    hud.Show({});
    CompassView view{.origin = {}, .heading = {0, 0, 1}};
    view.drivers = {
        {1, {50, 0, 50}, "Right"}, {2, {-50, 0, 50}, "Left"}, {3, {0, 0, -50}, "Behind"}, {4, {10, 0, 50}, "Ahead"}};
    view.objective = Vec3{80, 0, -10}, view.caption = "Reach the zone";
    const auto strip = hud.Root()->Find("compass");
    const auto look = [&](std::string_view when) {
        for (int i = 0; i < 3; i++) hud.Compass().Show(view), Frame();
        seen_ += fmt::format("\n{}\n", when);
        for (const auto& mark : strip->Children()) {
            const auto label = mark->Find<doc::Label>();
            const float along = mark->Inline().Left().value.value / strip->ContentRect().width;
            if (!mark->Has("hidden"))
                seen_ += fmt::format("  {:3.0f}%  {}{}\n", 100 * along, label ? label->Get() : mark->Classes()[0].Text(),
                                     label && label->Has("covered") ? " (covered)" : "");
        }
    };
    look("North, with four others and a goal behind on the right");
    view.heading = {1, 0, 0}, view.objective.reset();
    view.event = Vec3{50, 0, 0}, view.eventKind = "Tag";
    look("East, with an event ahead");
    view.drivers.resize(1);
    look("Three have left");
    ExpectAsOnRecord("Compass", seen_);
}

TEST_F(RoamDisplaysTest, TheMapLeadsPlacesAndBeginsEvents) {
    auto& map = Assets::Instantiate<FreeroamMap>("UI/FreeroamMap");
    map.box = {{}, {100, 5, 100}};
    map.events = {{"KingOfTheHill", "King of the Hill", "Hold the hill.", "Most time wins.", false, false},
                  {"Tag", "Tag", "Ram somebody.", "Most points win.", false, true}};
    map.levels = {"Level 1", "Level 2"}, map.level = 0;
    map.onPlace = [this](Vec3 place) { seen_ += fmt::format("  -> goes to {:.0f} {:.0f}\n", place.x, place.z); };
    map.onTruck = [this](uint32_t truck) { seen_ += fmt::format("  -> goes to truck {}\n", truck); };
    map.onStart = [this](int event, const std::vector<Vec3>& points) {
        seen_ += fmt::format("  -> begins event {}{}\n", event, points.empty() ? "" : " at a place");
    };
    map.onSetting = [this](std::string_view setting) { seen_ += "  -> changes " + std::string(setting) + "\n"; };
    map.onToggle = [this](bool open) { seen_ += open ? "  -> opens\n" : "  -> closes\n"; };
    map.pictureOf = [](uint32_t) { return FreeroamMapView::Picture(); };
    map.onJoin = Tell("joins"), map.onLeave = Tell("leaves the event"), map.onDrone = Tell("flies");
    map.onTurnBack = Tell("is asked whether to leave");
    while (!map.IsWired()) Frame();

    FreeroamMapView view{.trucks = {{1, {0, 0, 60}, "Ann", "DRAGON", true}, {2, {-60, 0, -60}, "Ben", "REX"}}, .players = 2};
    view.isHost = view.canStart = true;
    view.formation = "CIRCLE", view.duration = "ONE ROUND";
    const auto show = [&](std::string_view when) {
        for (int i = 0; i < 3; i++) map.Show(view), Frame();
        Look(when);
    };
    const auto click = [&](const char* name) { Do("click", {name}), map.Show(view); };
    map.Open(true);
    show("Ann chooses where to start");
    click("map-close");
    map.Close();
    map.Open(false);
    show("She drives about, and leads");
    click("start-event-btn");
    show("She chooses an event");
    click("Tag");
    show("Tag, alone");
    view.hasRivals = true, view.bots = 2;
    show("Tag, with two bots");
    click("setup-start");
    show("She shall say where");
    click("map-close");
    map.Open(false);
    show("She has thought better of it");
    Do("tap", {"map-image"});
    view.trucks.pop_back(), view.players = 1;
    show("Ben has left");
    view.canJoin = true, view.canStart = view.isHost = false;
    show("An event can be joined");
    view.canJoin = false, view.inEvent = true;
    show("She takes part");
    click("leave-event-btn");
    ExpectAsOnRecord("Map", seen_);
}

// The camera goes once round the truck in 18 seconds.
TEST_F(RoamDisplaysTest, TheWinnerIsSeenBesideAWall) {
    const auto block = [](const char* layer, Vec3 at, Vec3 size) {
        SceneObject& thing = SceneObject::Create(layer);
        thing.SetLayer(engine::Layers::Index(layer));
        thing.GetTransform().SetPosition(at);
        thing.Add<BoxCollider>().SetSize(size);
    };
    block("Ground", {0, -0.5f, 0}, {90, 1, 90});
    block("Wall", {5, 10, 0}, {1, 20, 90});
    Transform& truck = SceneObject::Create("Truck").GetTransform();
    truck.SetPosition({0, 1, 0});
    CreateWinnerCamera(truck, truck);
    Generator::Cameras::EnableCamera(kWinnerCamera);
    for (int second = 0; second < 18; second++) {
        Run(1);
        EXPECT_LT(Generator::Cameras::CurrentRenderCamera()->GetTransform().Position().x, 4.5f) << second;
    }
}

TEST_F(RoamDisplaysTest, FireworksCanBeFiredAgainOnceTheOthersHaveGone) {
    int fired = 0;
    while (fired < 20 && WinnerFireworks::Spawn({})) fired++;
    EXPECT_GE(fired, 5);
    EXPECT_LT(fired, 20) << "a changed game could fire them without end";
    Run(9);
    EXPECT_TRUE(WinnerFireworks::Spawn({}));
}

}  // namespace
}  // namespace game
