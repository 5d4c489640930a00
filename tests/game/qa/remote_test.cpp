#include <algorithm>
#include <chrono>
#include <fstream>
#include <memory>
#include <thread>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/assets/preferences.h"
#include "engine/assets/zip.h"
#include "engine/audio/sound_file.h"
#include "engine/core/curve.h"
#include "engine/core/loop.h"
#include "engine/core/tour.h"
#include "engine/core/turns.h"
#include "engine/input/input.h"
#include "engine/input/on_screen.h"
#include "engine/input/screen.h"
#include "engine/net/base64.h"
#include "engine/net/web.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/render/graphics.h"
#include "engine/render/light.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/scroll_view.h"
#include "engine/ui/survey.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/framework/core/time_scale.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/qa/profiler/allocation_counter.h"
#include "game/qa/remote/ide_tunnel.h"
#include "game/qa/remote/remote_input.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"
#include "game/qa/runs/test_run.h"
#include "game/qa/steps/input_visualizer.h"
#include "tests/engine/core/logged.h"
#include "tests/game/qa/remote_test.h"

using namespace engine;

namespace game {
namespace {

TEST_F(RemoteTest, ValuesAreFoundChangedAndFollowed) {
    Body& body = SceneObject::Create("Barrel").Add<Body>();
    const Json found = Ask("GET", "/watch/search?q=linearVelocity.y");
    ASSERT_EQ(found.AsList()->size(), 1u);
    EXPECT_EQ((*found.AsList())[0].AsMap()->GetInt("componentId"), body.InstanceId());

    SceneObject::Create("CentreOfMass");
    const Json masses = Ask("GET", "/watch/search?q=mass");
    EXPECT_EQ((*masses.AsList())[0].AsMap()->GetString("component"), "Body") << "not the place of what is called like it";

    EXPECT_EQ(Ask("POST", "/apply?componentId=" + Id(body), R"({"mass":42,"linearVelocity":{"y":-3},"nonsense":1})")
                  .AsMap()
                  ->GetString("error"),
              "nonsense: no writable field/property found; ");
    EXPECT_EQ(body.Mass(), 42);
    EXPECT_EQ(body.Velocity().y, -3);

    Ask("POST", "/watch/add?componentId=" + Id(body) + "&field=linearVelocity.y");
    Run(0.2);
    const Json polled = Ask("GET", "/watch/poll");
    const Json::List& samples = *(*polled.AsMap())["samples"].AsList();
    ASSERT_GT(samples.size(), 5u);
    EXPECT_LT(*(*samples.back().AsList())[3].AsNumber(), -3) << "it falls";
    Ask("POST", "/watch/clear");

    EXPECT_TRUE(Ask("POST", "/watch/apply?componentId=" + Id(body.GetTransform()) + "&field=localPosition.x", "7")
                    .AsMap()
                    ->GetBool("ok"));
    EXPECT_EQ(body.GetTransform().LocalPosition().x, 7);
}

TEST_F(RemoteTest, WhatWasReadCanBeWrittenBack) {
    Body& body = SceneObject::Create("Barrel").Add<Body>();
    const Transform& place = body.GetTransform();
    Ask("POST", "/apply?componentId=" + Id(place), R"({"localPosition":{"x":1,"y":0.5},"localRotation":{"y":90}})");
    std::string position, rotation;
    const Json fields = Ask("GET", "/fields?componentId=" + Id(place));
    for (const Json& field : *fields.AsList())
        if (field.AsMap()->GetString("name") == "localPosition") position = field.AsMap()->GetString("value");
        else if (field.AsMap()->GetString("name") == "localRotation") rotation = field.AsMap()->GetString("value");
    EXPECT_EQ(position, "(1.000, 0.500, 0.000)");
    EXPECT_EQ(rotation, "(0.000, 0.707, 0.000, 0.707)");
    body.GetTransform().SetLocalPosition({}), body.GetTransform().SetLocalRotation({});
    Ask("POST", "/apply?componentId=" + Id(place),
        Json(Json::Map{{"localPosition", position}, {"localRotation", rotation}}).Serialize());
    EXPECT_EQ(place.LocalPosition(), Vec3(1, 0.5f, 0));
    EXPECT_LT(Angle(place.LocalRotation(), Quat::Euler({0, 90, 0})), 0.1f);

    const Curve curve{{{0, 1, 0, 2}, {1, 3, kInfinity, 0}}};
    EXPECT_EQ(*ValueOf(JsonOf(Value(curve)), RecordOf<Curve>()).As<Curve>(), curve);
    EXPECT_EQ(JsonOf(Value(curve)).Serialize(),
              R"({"keys":[{"t":0,"v":1,"in":0,"out":2},{"t":1,"v":3,"in":"Infinity","out":0}]})");
    const Gradient gradient{{{Colour(1, 0, 0), 0.5f}}, {{0.5f, 1}}, true};
    EXPECT_EQ(*ValueOf(JsonOf(Value(gradient)), RecordOf<Gradient>()).As<Gradient>(), gradient);
    const Gradient white{{{Colour::White(), 0}, {Colour::White(), 1}}, {{1, 0}, {1, 1}}};
    EXPECT_EQ(*ValueOf(Json::Map(), RecordOf<Gradient>()).As<Gradient>(), white);
}

TEST_F(RemoteTest, WhatFollowsFromOtherMembersIsShownOnRequest) {
    const Body& body = SceneObject::Create("Barrel").Add<Body>();
    const auto shows = [&](const char* name, const char* also = "") {
        const Json fields = Ask("GET", "/fields?componentId=" + Id(body) + also);
        return std::ranges::any_of(*fields.AsList(), [&](const Json& f) { return f.AsMap()->GetString("name") == name; });
    };
    EXPECT_TRUE(shows("mass"));
    EXPECT_FALSE(shows("worldCenterOfMass"));
    EXPECT_TRUE(shows("worldCenterOfMass", "&debug=true"));
}

TEST_F(RemoteTest, MembersComeByKindAndOnce) {
    const Json members = Ask("GET", "/members?type=Transform");
    std::vector<std::string> kinds, names;
    for (const Json& member : *members.AsList())
        kinds.push_back(member.AsMap()->GetString("kind")), names.push_back(member.AsMap()->GetString("name"));
    EXPECT_TRUE(std::ranges::is_partitioned(kinds, [](const std::string& kind) { return kind != "method"; }));
    std::ranges::sort(names);
    EXPECT_EQ(std::ranges::adjacent_find(names), names.end());
}

TEST_F(RemoteTest, WhatTheContentHoldsCanBeChosenBeforeItIsLoaded) {
    const Json shaders = Ask("GET", "/inspector/objects?type=Shader");
    EXPECT_TRUE(std::ranges::any_of(*shaders.AsList(), [](const Json& one) { return one.AsMap()->GetBool("unloaded"); }));
}

TEST_F(RemoteTest, RenderersAreSortedByWhatTheyUse) {
    SceneObject::Create("Ghost").Add<MeshRenderer>();
    const Json groups = Ask("GET", "/shader-profile/groups");
    ASSERT_EQ(groups.AsList()->size(), 1u);
    const Json::Map& group = *groups.AsList()->front().AsMap();
    EXPECT_EQ(group.GetString("displayName"), "(no material)");
    EXPECT_EQ(group["sampleObjects"].Serialize(), R"(["Ghost"])");
}

TEST_F(RemoteTest, MethodsTakeVectorsToo) {
    Body& body = SceneObject::Create("Barrel").Add<Body>();
    const Json answer =
        Ask("POST", "/invoke?componentId=" + Id(body.GetTransform()) + "&method=PointToWorld", "[{\"x\":2}]");
    EXPECT_EQ(answer.AsMap()->GetString("result"), "(2.000, 0.000, 0.000)") << answer.Serialize();
}

TEST_F(RemoteTest, WhatDoesNotFitIsRefused) {
    Body& body = SceneObject::Create("Barrel").Add<Body>();
    const std::pair<const char*, std::string> refused[] = {
        {"POST", "/apply?componentId=999999"},
        {"POST", "/watch/apply?field=mass&componentId=" + Id(body)},  // without a value
        {"GET", "/files/read?path=/etc/passwd"},
        {"GET", "/files/list?path=" + folder_.string() + "/../"},
        // This file contains the key, so it must not be readable.
        {"GET", "/files/read?path=" + folder_.string() + "/remote.curl"},
        {"GET", "/databases/parse?path=/etc/passwd"},
        {"POST", "/playerprefs/set?key=volume&type=float&value=1,5"},
        {"POST", "/inspector/list/add?field=children&componentId=" + Id(body.GetTransform())},  // this list can't be changed
        {"POST", "/files/unzip/start?path=/tmp"},
        {"POST", "/files/unzip/finish?jobId=1"},
        {"POST", "/gameobject/remove-component?componentId=" + Id(body.GetTransform())},
    };
    for (const auto& [method, target] : refused)
        EXPECT_TRUE(Ask(method, target).AsMap() && Ask(method, target).AsMap()->Has("error")) << target;
    EXPECT_TRUE(Ask("GET", "/inspector/objects?type=Object").AsList()) << "also with those of the engine that stand nowhere";
    std::filesystem::create_symlink("/etc", folder_ / "out");
    EXPECT_FALSE(Ask("GET", "/files/list?path=" + (folder_ / "out").string()).AsList());
    EXPECT_TRUE(Ask("GET", "/files/list?path=" + folder_.string()).AsList());
}

TEST_F(RemoteTest, ADamagedArchiveTakesNothingAway) {
    const std::string saves = (folder_ / "saves").string(), copy = (folder_ / "copy").string();
    Ask("POST", "/files/write?path=" + saves + "/deep/truck.txt", "green");
    const std::string archive = AskForText("GET", "/files/zip?path=" + saves), whole = ToBase64(AsBytes(archive));

    EXPECT_TRUE(Ask("POST", "/files/unzip?path=" + copy, whole).AsMap()->GetBool("ok"));
    EXPECT_TRUE(std::filesystem::exists(copy + "/deep/truck.txt"));
    // The files are complete, but the list at the end is missing, so others may be lost.
    const std::string cut = archive.substr(0, archive.find("PK\1\2"));
    for (const std::string& damaged :
         {ToBase64(AsBytes(archive.substr(0, archive.size() / 4))), ToBase64(AsBytes(cut)), std::string()}) {
        EXPECT_TRUE(Ask("POST", "/files/unzip?path=" + copy, damaged).AsMap()->Has("error")) << damaged;
        EXPECT_TRUE(std::filesystem::exists(copy + "/deep/truck.txt")) << damaged;
    }
    EXPECT_TRUE(Ask("POST", "/files/delete?recursive=true&path=" + folder_.string()).AsMap()->Has("error")) << "all saves";
}

TEST_F(RemoteTest, TheGameGoesOnWithASaveThatIsPutBack) {
    const std::string folder = (folder_ / "Database").string();
    const auto win = [](int cash) { Database::profile->cash_ = cash, Database::SaveProfile(); };
    const auto start = [] {
        for (const Task<> opening = Database::OpenAsync(); !opening.Done();) Frame();
    };
    start();
    win(400'000);
    const std::string archive = AskForText("GET", "/files/zip?path=" + folder);
    win(900'000);
    EXPECT_TRUE(Ask("POST", "/files/unzip?path=" + folder, ToBase64(AsBytes(archive))).AsMap()->GetBool("ok"));
    EXPECT_EQ(Database::profile->cash_, 400'000);
    win(500'000);
    start();
    EXPECT_EQ(Database::profile->cash_, 500'000);
}

TEST_F(RemoteTest, AWholeTourIsPlayedAndItsReportSaysWhatWasThere) {
    const Logged expected;
    const auto stateAfter = [&](const std::string& tour) {
        EXPECT_TRUE(Ask("POST", "/run-test?language=tour&timeout=60", tour).AsMap()->GetBool("ok"));
        std::string state = "running";
        while (state == "running") {
            Frame();
            state = Ask("GET", "/run-test/status").AsMap()->GetString("state");
        }
        return state;
    };
    EXPECT_EQ(
        stateAfter(
            "// remarks don't count\nwait 0.1\npinch 2\ntwist 90 100 100\nswipe both left\nexpect no text \"Nobody\" 1\n"
            "expect frame rate 30\nsnapshot\n"),
        "passed");
    const auto holds = [&](std::string_view name) {
        std::error_code gone;  // while a file is being written, it has another name
        for (const auto& file : std::filesystem::directory_iterator(TestRunFolder()))
            if (file.path().filename().string().contains(name) && file.file_size(gone) > 0 && !gone) return true;
        return false;
    };
    // Limits the real time, since other threads write the files.
    const auto latest = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    for (const char* record : {"report.md", "session.json", "log.txt", "snapshot_"})
        while (!holds(record) && std::chrono::steady_clock::now() < latest) Frame();
    EXPECT_TRUE(holds("session.json") && holds("log.txt") && holds("snapshot_"));
    EXPECT_EQ(stateAfter("press W\nexpect text \"Nobody\" 1\nwait 1"), "stuck");
    EXPECT_TRUE(Input::Held(Key::W));
    EXPECT_TRUE(Ask("POST", "/run-test/resolve?directive=abort").AsMap()->GetBool("ok"));
    Run(0.1);
    EXPECT_FALSE(Input::Held(Key::W)) << "whoever plays next begins with nothing pressed";
    EXPECT_TRUE(AskForText("GET", "/run-test/report").contains("expect text"));
    EXPECT_EQ(Ask("POST", "/run-test/resolve?directive=abort").AsMap()->GetString("error"), "not_stuck");
}

TEST_F(RemoteTest, ARunThatStandsStillEndsAndSaysWhere) {
    const Logged expected;
    const auto state = [&] { return Ask("GET", "/run-test/status").AsMap()->GetString("state"); };
    Ask("POST", "/run-test?language=tour&timeout=1", "wait 0.1\nexpect text \"Nobody\" 500");
    while (state() == "running") Frame();
    EXPECT_EQ(state(), "timeout");
    const std::string report = AskForText("GET", "/run-test/report");
    EXPECT_TRUE(report.contains("`expect text \"Nobody\" 500`") && report.contains("There is nothing to press")) << report;

    Ask("POST", "/run-test?language=tour", "expect text \"Nobody\" 0");
    while (state() == "running") Frame();
    const auto isReported = [] { return std::filesystem::exists(TestRunFolder() / "report.md"); };
    for (int i = 0; i < 1000 && !isReported(); i++) Frame();
    EXPECT_TRUE(isReported()) << "before anybody has said how it goes on";
    for (int minute = 0; minute < 29; minute++) Loop::Step(60);
    EXPECT_TRUE(Ask("POST", "/run-test?language=tour", "wait 0").AsMap()->Has("error")) << "it waits for an answer";
    for (int minute = 0; minute < 3; minute++) Loop::Step(60);
    EXPECT_FALSE(Ask("POST", "/run-test?language=tour", "wait 0").AsMap()->Has("error")) << "but not for ever";
    while (state() == "running") Frame();
}

TEST_F(RemoteTest, ThePlayerEndsOnlyRunsFromAfar) {
    const auto stateAfter = [&](bool fromAfar) {
        RemoteRequest request("POST", "/run-test?language=tour", "wait 5");
        request.fromAfar = fromAfar;
        const Task<RemoteReply> started = RemoteRoute::Ask(std::move(request));
        while (!started.Done()) Frame();
        CancelRunFromAfar();
        return *Ask("GET", "/run-test/status").AsMap()->GetText("state");
    };
    EXPECT_EQ(stateAfter(true), "cancelled");
    EXPECT_EQ(stateAfter(false), "running");
    Ask("POST", "/run-test/cancel");
}

TEST_F(RemoteTest, AGestureTakesItsSecondsWithFewFramesToo) {
    Loop::SetDeterministic(false);  // time passes as in a player's game
    const Task<> swipe = TourStep::Find("swipe")->run({"left", "for=1"});
    int frames = 0;
    for (; !swipe.Done(); frames++) {
        Frame();
        std::this_thread::sleep_for(std::chrono::milliseconds(40));
    }
    Loop::SetDeterministic(true);
    EXPECT_LT(frames, 35) << "not 60";
    EXPECT_GE(frames, 10);
}

TEST_F(RemoteTest, AnActionThatIsRefusedHasNoPicture) {
    Files::Replace(TestRunFolder() / "failed.png", AsBytes("of an action before"));
    const Json answer = Ask("POST", "/action", R"({"action":"click"})");
    EXPECT_TRUE(answer.AsMap()->Has("error"));
    EXPECT_FALSE(answer.AsMap()->Has("picture"));
}

TEST_F(RemoteTest, ATesterNamesWhatHeReads) {
    const Logged expected;
    const auto act = [&](const char* action) { return Ask("POST", "/action", action).AsMap()->GetString("error", "done"); };
    bool denied = false;
    ConfirmDialogBuilder::CreateYesNo(LanguageKey::Raw("Sell?")).WithDenyCallback([&] { denied = true; }).Build();
    EXPECT_EQ(act(R"({"action":"waitfor","path":"*","text":"yes"})"), "done");
    EXPECT_EQ(act(R"({"action":"waitfor","at":[0.5,0.01],"seconds":0.1})"),
              "expect target at=0.5,0.01 for=0.1: timed out after 0.1s. There is No, Yes");
    EXPECT_EQ(act(R"({"action":"click","text":"MAYBE","index":0})"), "Element not found within 10s. There is No, Yes");
    Run(0.4);  // dialogs ignore clicks while they open or close
    EXPECT_EQ(act(R"({"action":"click","text":"NO"})"), "done");
    Run(0.4);
    EXPECT_TRUE(denied);
}

TEST_F(RemoteTest, WhatIsTypedTakesTheFieldsPlace) {
    std::string entered;
    auto question = TextInputDialogBuilder::Create([](const std::string&) { return true; }, LanguageKey::Raw("Who?"));
    question.Input().password = true;
    question.WithEnterCallback([&](const std::string& text) { entered = text; }).Build();
    Run(0.6);
    for (const char* action : {R"({"action":"type","name":"input","value":"before"})",
                               R"({"action":"type","name":"input","value":"say \"hi\" \\"})"})
        EXPECT_TRUE(Ask("POST", "/action", action).AsMap()->GetBool("ok")) << action;
    EXPECT_TRUE(ui::IsPasswordWritten());
    EXPECT_FALSE(InputVisualizer::Enabled()) << "it ends with the action";
    Ask("POST", "/action", R"({"action":"key","key":"Return"})");
    Run(0.4);
    EXPECT_EQ(entered, "say \"hi\" \\");
    EXPECT_FALSE(ui::IsPasswordWritten());
}

TEST_F(RemoteTest, HandsFromAfarReachAGameWhoseWindowIsNotInFront) {
    std::string entered;
    TextInputDialogBuilder::Create([](const std::string&) { return true; }, LanguageKey::Raw("Who?"))
        .WithEnterCallback([&](const std::string& text) { entered = text; })
        .Build();
    Run(0.6);
    Screen::SetInputFocus(false);
    Frame();
    const Vec2 field = Input::findOnScreen("input").value();
    const Json::Map place{{"x", field.x / float(Screen::Width())}, {"y", 1 - field.y / float(Screen::Height())}};
    Ask("POST", "/input/tap", Json(place).Serialize());
    Ask("POST", "/input/key", R"({"key":"a","text":"ä"})");
    Ask("POST", "/input/key", R"({"key":"7","text":"7"})");
    // A key that types nothing, since the text field would take a letter.
    Ask("POST", "/input/key", R"({"key":"F7","action":"down"})");
    EXPECT_TRUE(Input::Held(Key::F7));
    EXPECT_EQ(Ask("POST", "/input/key", R"({"key":"Any"})").AsMap()->GetString("error"), "unknown key 'Any'");
    Run(1.2);
    Ask("POST", "/input/key", R"({"action":"hold","keys":["F7","F8"],"sessionId":"page"})");
    Run(1.2);
    EXPECT_TRUE(Input::Held(Key::F7) && Input::Held(Key::F8)) << "whoever speaks is still there";
    Run(0.6);
    EXPECT_FALSE(Input::Held(Key::F7)) << "a page that was closed says nothing any more";
    Ask("POST", "/input/key", R"({"key":"F7","action":"down","sessionId":"page"})");
    Ask("POST", "/webrtc-stop", R"({"sessionId":"page"})");
    Screen::SetInputFocus(true);
    Run(0.1);
    EXPECT_FALSE(Input::Held(Key::F7));
    Ask("POST", "/input/key", R"({"key":"enter"})");
    Run(0.4);
    EXPECT_EQ(entered, "ä7");
}

TEST_F(RemoteTest, DragsGoFromOnePlaceToAnother) {
    const struct {
        const char* action;
        Vec2 end;  // as a share of the screen
    } cases[] = {{R"({"action":"drag","from":{"at":[0.2,0.5]},"to":{"at":[0.6,0.25]},"button":"right"})", {0.6f, 0.25f}},
                 {R"({"action":"drag","direction":[0.25,0.1]})", {0.75f, 0.6f}},
                 {R"({"action":"drag","at":[0.1,0.1],"direction":[0.25,0.1],"duration":0.01})", {0.35f, 0.2f}}};
    for (const auto& [action, end] : cases) {
        EXPECT_EQ(Ask("POST", "/action", action).AsMap()->GetString("error", "done"), "done") << action;
        EXPECT_NEAR(Input::MousePosition().x, end.x * float(Screen::Width()), 1) << action;
        EXPECT_NEAR(Input::MousePosition().y, end.y * float(Screen::Height()), 1) << action;
    }
    EXPECT_EQ(Ask("POST", "/action", R"({"action":"drag","from":{"at":[0.2,0.5]}})").AsMap()->GetString("error"),
              "drag requires 'from'+'to' objects, or 'direction':[x,y]");
}

TEST_F(RemoteTest, OnlyTheNamedListIsScrolled) {
    const Logged expected;
    namespace doc = ui::doc;
    auto& settings = doc::PanelSettings::Create("Lists");
    auto& document = SceneObject::Create("Lists").Add<doc::Document>();
    document.settings = &settings;
    Run(0.1);
    const auto add = [&](const char* name) {
        const auto list = std::make_shared<doc::ScrollView>();
        list->SetName(name);
        list->Inline().Height(100);
        for (int i = 0; i < 50; i++) list->Add(std::make_shared<doc::Text>("Row " + std::to_string(i)));
        document.Root()->Add(list);
        return list;
    };
    const auto trucks = add("trucks"), levels = add("levels");
    Run(0.1);
    const Json done = Ask("POST", "/action", R"({"action":"scrollto","name":"levels","target":{"text":"Row 40"}})");
    EXPECT_EQ(done.AsMap()->GetString("error", "done"), "done");
    EXPECT_EQ(trucks->Offset().y, 0);
    EXPECT_GT(levels->Offset().y, 0);
    EXPECT_FALSE(
        Ask("POST", "/action", R"({"action":"scrollto","name":"none","target":{"text":"Row 40"}})").AsMap()->GetBool("ok"));
    DestroyNow(&settings);
}

TEST_F(RemoteTest, SettingsHaveLimits) {
    EXPECT_EQ(Ask("POST", "/settings/time", R"({"timeScale":0.25})").AsMap()->GetInt("timeScale", -1), 0);
    EXPECT_EQ(Timescale::Normal(), 0.25f);
    for (const char* wrong :
         {R"({"timeScale":null})", R"({"timeScale":"fast"})", R"({"fixedDeltaTime":{}})", R"({"speed":1})"})
        EXPECT_TRUE(Ask("POST", "/settings/time", wrong).AsMap()->Has("error")) << wrong;
    EXPECT_EQ(Timescale::Normal(), 0.25f);
    const Json nearest = Ask("POST", "/settings/time", R"({"timeScale":"-2","fixedDeltaTime":0})");
    EXPECT_EQ(*(*nearest.AsMap())["timeScale"].AsNumber(), 0);
    EXPECT_EQ(*(*nearest.AsMap())["fixedDeltaTime"].AsNumber(), 0.001);
    Ask("POST", "/settings/time", R"({"fixedDeltaTime":0.02})");
    Timescale::SetNormal(1);

    Ask("POST", "/settings/render", R"({"fog":true,"fogColor":{"r":0.5}})");
    EXPECT_TRUE(Lighting::Haze().on);
    EXPECT_EQ(Lighting::Haze().colour.r, 0.5f);
    EXPECT_TRUE(Ask("POST", "/settings/quality", R"({"shadows":"None","levels":[]})").AsMap()->Has("error"));
    const Json kept =
        Ask("POST", "/settings/quality", R"({"shadowDistance":-5,"shadowResolution":"Low","shadows":"still"})");
    EXPECT_EQ((*kept.AsMap())["shadowDistance"].Serialize() + (*kept.AsMap())["shadowResolution"].Serialize(), "0\"Low\"");
    EXPECT_EQ(Graphics::Settings().sunMap, SunMap::Still);
    Graphics::Settings().sunMap = SunMap::All;
    EXPECT_TRUE(Ask("POST", "/settings/layers/collision", R"({"layerA":8,"collide":false})").AsMap()->Has("error"));
    Ask("POST", "/settings/layers/collision", R"({"layerA":8,"layerB":9,"collide":false})");
    EXPECT_TRUE(Physics::LayersIgnored(9, 8));
}

TEST_F(RemoteTest, ACameraOfTheTestersOwnGlides) {
    const auto place = [](const Json& answer) {
        return ValueOf((*answer.AsMap())["position"], RecordOf<Vec3>()).As<Vec3>()->z;
    };
    EXPECT_EQ(place(Ask("POST", "/scene-camera/start")), -10) << "there is no other to begin from";
    EXPECT_EQ(Ask("POST", "/scene-camera/start").AsMap()->GetString("message"), "Scene camera already active");
    Ask("POST", "/scene-camera/transform", R"({"px":0,"py":5,"pz":-1000,"rx":0,"ry":180})");
    Frame();
    EXPECT_NEAR(place(Ask("GET", "/scene-camera/state")), -985, 5) << "it begins near its goal";
    Run(3);
    EXPECT_EQ(place(Ask("GET", "/scene-camera/state")), -1000);
    EXPECT_NEAR(place(Ask("POST", "/scene-camera/orbit", R"({"deltaX":600})")), -1010, 0.1) << "half round what it looks at";
    Ask("POST", "/scene-camera/stop");
    EXPECT_TRUE(Ask("POST", "/scene-camera/look").AsMap()->Has("error"));
}

TEST_F(RemoteTest, CollidersComeInRingsAndThenOnlyMove) {
    const auto add = [](const char* name, float away) -> SceneObject& {
        SceneObject& object = SceneObject::Create(name);
        object.GetTransform().SetPosition({away, 0, 0});
        object.Add<BoxCollider>();
        object.Add<SphereCollider>();  // each object must appear only once in the result
        return object;
    };
    SceneObject &near = add("Near", 10), &far = add("Far", 120);
    Run(0.1);
    std::string names;
    for (bool done = false; !done;) {
        const Json found = Ask("GET", "/scene-camera/colliders?distance=200");
        for (const Json& each : *(*found.AsMap())["colliders"].AsList()) names += each.AsMap()->GetString("name") + " ";
        names += std::to_string(found.AsMap()->GetInt("radius")) + " ";
        done = found.AsMap()->GetBool("done");
    }
    EXPECT_EQ(names, "Near 50 Far 150 200 ");
    near.GetTransform().SetPosition({11, 0, 0});
    far.SetActive(false);
    const Json news = Ask("GET", "/scene-camera/collider-transforms");
    EXPECT_EQ((*news.AsMap())["t"].AsList()->size(), 1u);
    EXPECT_EQ((*news.AsMap())["r"].Serialize(), "[" + Id(far) + "]");
}

TEST_F(RemoteTest, FramesThatTakeMuchMemoryAreKept) {
    const std::pair<const char*, bool> cases[] = {
        {"", false}, {R"({"enabled":null})", false}, {R"({"enabled":tr)", false}, {R"({"enabled":true})", true}};
    for (const auto& [body, collects] : cases)
        EXPECT_EQ(Ask("POST", "/perf/methods", body).AsMap()->GetBool("collecting", !collects), collects) << body;
    Run(0.1);
    // The game counts its allocations in `new`. This program has its own `new`, so the test sets the number.
    const Subscription once = Loop::Add(Turn{Stage::Update, 1}, [] { allocatedByThread += 3 << 20; });
    Frame();
    const std::string hitches = (*Ask("GET", "/perf/methods").AsMap())["hitches"].Serialize();
    EXPECT_NE(hitches.find("Frame.Update"), std::string::npos) << hitches;
    Ask("POST", "/perf/methods", "{}");
    Run(0.1);
}

TEST_F(RemoteTest, FilesAreReadAsTheyAre) {
    const Path file = Application::Info().persistent / "notes.txt";
    const struct {
        std::string_view bytes;
        const char *most, *answer;
    } cases[] = {
        {"gr\xC3\xBCn", "99", R"({"ok":true,"content":"grün","size":5,"encoding":"utf-8"})"},
        {"green", "2", R"({"ok":true,"content":"gr","size":5,"truncated":true,"readBytes":2,"encoding":"utf-8"})"},
        {"\xFF\xD8", "99", R"({"ok":true,"content":"/9g=","size":2,"encoding":"base64"})"},
        {"", "99", R"({"ok":true,"content":"","size":0,"encoding":"utf-8"})"},
    };
    for (const auto& [bytes, most, answer] : cases) {
        Files::Replace(file, AsBytes(bytes));
        EXPECT_EQ(AskForText("GET", "/files/read?path=" + file.string() + "&maxBytes=" + most), answer);
    }
}

TEST_F(RemoteTest, PreferencesComeBackAsTheyWere) {
    Preferences::Set("a, \"b\"", std::string_view("12"));
    Preferences::Set("volume", 0.5f);
    const Json given = Ask("POST", "/files/prefs/export", R"(["a, \"b\"","volume","none"])");
    EXPECT_TRUE(Ask("POST", "/playerprefs/delete-all").AsMap()->GetBool("ok"));
    EXPECT_TRUE(Preferences::Keys().empty());
    const std::string prefs = (*given.AsMap())["prefs"].Serialize();
    EXPECT_EQ(Ask("POST", "/files/prefs/import", prefs).AsMap()->GetInt("imported"), 2);
    EXPECT_EQ(Preferences::Text("a, \"b\""), "12");
    EXPECT_EQ(Preferences::Float("volume"), 0.5f);
    const char* const byHand =
        R"({"a":{"type":"int","value":"7"},"b":{"type":"float","value":"2.5"},"c":{"type":"int","value":"7.5"}})";
    EXPECT_EQ(Ask("POST", "/files/prefs/import", byHand).AsMap()->GetInt("imported"), 2);
    EXPECT_EQ(Preferences::Int("a") + Preferences::Float("b"), 9.5f);
}

TEST_F(RemoteTest, ATesterBringsHisOwnSounds) {
    const std::string sound = ToBase64(PackSound({.channels = 2, .rate = 44'100, .samples = std::vector<int16_t>(200)}));
    const Json clip = Ask("POST", "/inspector/upload-asset?type=AudioClip&name=horn", sound);
    EXPECT_EQ(clip.AsMap()->GetInt("channels"), 2) << clip.Serialize();
    const std::string cut = ToBase64(AsBytes(std::string_view("RIFF\xff\x01\0\0WAVE", 12)));
    EXPECT_EQ(Ask("POST", "/inspector/upload-asset?type=AudioClip", cut).AsMap()->GetString("error"),
              "The sound is cut off");
    EXPECT_EQ(Ask("POST", "/inspector/upload-asset?type=Body", sound).AsMap()->GetString("error"), "unsupported type");
    EXPECT_TRUE(Ask("POST", "/inspector/upload-asset?type=Texture", sound).AsMap()->Has("error"));
}

TEST_F(RemoteTest, AFolderIsPackedPieceByPiece) {
    const Path folder = Application::Info().persistent / "saves";
    Files::Replace(folder / "kept.txt", AsBytes("green"));
    Files::Replace(folder / "Cache_old" / "left.txt", AsBytes("out"));
    const std::string id =
        Ask("POST", "/files/zip/start?excludeDirPrefixes=cache&path=" + folder.string()).AsMap()->GetString("jobId");
    Bytes archive;
    for (bool done = false; !done; Frame()) {
        const Json chunk =
            Ask("GET", "/files/zip/chunk?length=50&jobId=" + id + "&offset=" + std::to_string(archive.size()));
        ASSERT_FALSE(chunk.AsMap()->Has("error")) << chunk.Serialize();
        const Bytes bytes = FromBase64(chunk.AsMap()->GetString("base64")).value();
        archive.insert(archive.end(), bytes.begin(), bytes.end());
        done = chunk.AsMap()->GetBool("done");
    }
    ZipReader reader(std::move(archive));
    EXPECT_EQ(reader.Next()->name, "kept.txt");
    EXPECT_EQ(AsText(reader.ReadAll()), "green");
    EXPECT_EQ(reader.Next(), nullptr);
    Ask("POST", "/files/zip/finish?jobId=" + id);
    EXPECT_EQ(Ask("GET", "/files/zip/progress?jobId=" + id).AsMap()->GetString("error"), "Unknown jobId");
}

TEST_F(RemoteTest, AFolderComesBackPieceByPiece) {
    const Path folder = Application::Info().persistent / "saves";
    const auto write = [&](const char* name, const char* text) {
        Files::Replace(folder / name, AsBytes(std::string_view(text)));
    };
    write("truck.txt", "green");
    write("remote.curl", "a key");
    const std::string archive = AskForText("GET", "/files/zip?path=" + folder.string());
    write("truck.txt", "red");
    write("new.txt", "goes");
    write("Replays/best.txt", "stays");

    const std::string job = Ask("POST", "/files/unzip/start?preserveDirPrefixes=replay&path=" + folder.string() +
                                            "&expectedSize=" + std::to_string(archive.size()))
                                .AsMap()
                                ->GetString("jobId");
    const auto send = [&](std::size_t offset, std::size_t length) {
        const std::string piece = archive.substr(offset, length);
        return Ask("POST", "/files/unzip/chunk?jobId=" + job + "&offset=" + std::to_string(offset),
                   ToBase64(AsBytes(piece)));
    };
    EXPECT_TRUE(send(0, 50).AsMap()->GetBool("ok"));
    EXPECT_TRUE(send(0, 50).AsMap()->Has("error")) << "twice";
    EXPECT_TRUE(send(50, archive.size()).AsMap()->GetBool("ok"));
    EXPECT_TRUE(send(archive.size(), 0).AsMap()->GetBool("ok"));
    EXPECT_TRUE(Ask("POST", "/files/unzip/chunk?jobId=" + job + "&offset=" + std::to_string(archive.size()), "bW9yZQ==")
                    .AsMap()
                    ->Has("error"))
        << "more than was announced";
    EXPECT_TRUE(Ask("POST", "/files/unzip/finish?jobId=" + job).AsMap()->GetBool("ok"));
    EXPECT_EQ(AsText(Files::Read(folder / "truck.txt").value()), "green");
    EXPECT_EQ(AsText(Files::Read(folder / "Replays/best.txt").value()), "stays");
    EXPECT_FALSE(std::filesystem::exists(folder / "new.txt"));
    EXPECT_FALSE(std::filesystem::exists(folder / "remote.curl")) << "no archive holds a key";

    const std::string cut = Ask("POST", "/files/unzip/start?path=" + folder.string()).AsMap()->GetString("jobId");
    Ask("POST", "/files/unzip/chunk?jobId=" + cut + "&offset=0", ToBase64(AsBytes(archive).first(50)));
    for (const char* when : {"at first", "whenever it is asked for"})
        EXPECT_EQ(Ask("POST", "/files/unzip/finish?jobId=" + cut).AsMap()->GetString("error"),
                  "The archive is damaged: it has no end")
            << when;
    EXPECT_EQ(AsText(Files::Read(folder / "truck.txt").value()), "green");
}

TEST_F(RemoteTest, VisitorsOfAPlayerLookAndPlayAndChangeNothing) {
    for (const char* open : {"/hierarchy", "/watch/poll", "/perf", "/input/tap", "/scene-camera/start", "/webrtc-offer"})
        EXPECT_TRUE(IdeTunnel::IsOpenToVisitors(open)) << open;
    for (const char* closed : {"/hierarchy/delete", "/watch/apply", "/watch/apply-batch", "/perf/methods", "/files/read",
                               "/run", "/settings/time", "/hierarchy/", ""})
        EXPECT_FALSE(IdeTunnel::IsOpenToVisitors(closed)) << closed;
}

TEST_F(RemoteTest, OnlyWhoHasTheKeyGetsIn) {
    std::ifstream file(folder_ / "remote.curl");
    std::string line;
    std::getline(file, line);  // the first line is the address
    std::getline(file, line);
    const std::string key = line.substr(line.find("Bearer"), 39);
    const auto ask = [&](Headers headers) {
        const WebCall call =
            Web::Send({.url = "http://127.0.0.1:" + std::to_string(Ask("GET", "/").AsMap()->GetInt("port")) + "/scenes",
                       .headers = std::move(headers),
                       .limit = 5});
        while (!call.Done()) Frame();
        return call.Reply().status;
    };
    EXPECT_EQ(ask({}), 401);
    EXPECT_EQ(ask({{"Authorization", "Bearer " + std::string(32, '0')}}), 401);
    EXPECT_EQ(ask({{"Authorization", key}, {"Origin", "http://elsewhere.test"}}), 403);
    EXPECT_EQ(ask({{"Authorization", key}}), 200);
}

}  // namespace
}  // namespace game
