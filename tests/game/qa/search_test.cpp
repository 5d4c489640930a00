#include "game/qa/automation/search.h"

#include "engine/input/input.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/fields.h"
#include "tests/engine/core/logged.h"
#include "tests/game/qa/remote_test.h"

using namespace engine;

namespace game {
namespace {

namespace doc = ui::doc;
namespace canvas = ui::canvas;

TEST(PatternTest, FitsAsTestersWriteIt) {
    const struct {
        std::string_view text, pattern;
        bool fits;
    } cases[] = {{"Play now", "play*", true}, {"Replay", "Play*", false}, {"Replay", "*play", true},
                 {"Settings", "*set*", true}, {"OK", "Yes | OK", true},   {"a", "a*a", false},
                 {"Any", "Yes|", true},       {"", "*", false},           {"Play", "", false},
                 {"ÄRGER", "ärger", true},    {"a-b-c", "a*b*c", true}};
    for (const auto& [text, pattern, fits] : cases) EXPECT_EQ(MatchesPattern(text, pattern), fits) << text << " " << pattern;
}

// A screen with two named sliders, buttons and a choice, and a canvas above it.
class SearchTest : public RemoteTest {
protected:
    SearchTest() {
        auto& document = SceneObject::Create("Options").Add<doc::Document>();
        document.settings = &settings_;
        Run(0.1);
        root_ = document.Root();
        root_->SetName("options");
        for (const char* name : {"Music", "Engine"}) {
            const auto row = root_->AddNew();
            row->SetName("row");
            row->Inline().FlexDirection(doc::FlexDirection::Row).Height(60);
            row->AddNew<doc::Label>(name)->Inline().Width(200);
            const auto slider = row->AddNew<doc::Slider>();
            slider->SetName(std::string(name) + "-volume");
            slider->SetRange(0, 1);
            slider->Inline().Width(300);
        }
        for (const char* name : {"first", "second"}) {
            const auto button = root_->AddNew<doc::Button>();
            button->SetName(name);
            button->Class("wide");
            button->Inline().Height(60);
            button->AddNew<doc::Label>("Save");
            button->clicked.Add([this, name] { pressed_ = name; }).Forget();
        }
        const auto quality = root_->AddNew<doc::Dropdown>();
        quality->SetName("quality");
        quality->SetChoices({"Low", "High", "Best"});
        quality->Inline().Height(60);
        Run(0.1);
    }
    ~SearchTest() override {
        root_.reset();
        DestroyNow(&settings_);
    }

    std::string Found(std::string_view target) {
        const std::optional<Search> search = Search::Of(Json::ParseObject(target));
        const std::vector<Sight> all = search ? search->FindAll() : std::vector<Sight>();
        return std::size_t(search->index) < all.size() ? all[std::size_t(search->index)].Name() : "nothing";
    }
    std::string Act(std::string action) {
        return Ask("POST", "/action", std::move(action)).AsMap()->GetString("error", "done");
    }

    doc::PanelSettings& settings_ = doc::PanelSettings::Create("Options");
    doc::Ptr<doc::Element> root_;
    std::string pressed_;
};

TEST_F(SearchTest, EachConditionNarrowsIt) {
    const std::pair<const char*, const char*> cases[] = {
        {R"({"name":"second"})", "second"},
        {R"({"type":"Slider","near":"engine"})", "Engine-volume"},
        {R"({"adjacent":"Music"})", "Music-volume"},
        {R"({"adjacent":"Music","direction":"below"})", "Engine-volume"},
        {R"({"near":"Engine","direction":"above","type":"Slider"})", "Music-volume"},
        {R"({"class":"wi*","index":1})", "first"},  // things that are drawn later are nearer
        {R"({"tag":"wide","text":"save","name":"first"})", "first"},
        {R"({"tag":"WIDE"})", "nothing"},
        {R"({"path":"*/row/Engine-volume"})", "Engine-volume"},
        {R"({"any":"*volume","type":"Slider","name":"m*"})", "Music-volume"},
        {R"({"text":"Sold out"})", "nothing"},
    };
    for (const auto& [target, name] : cases) EXPECT_EQ(Found(target), name) << target;
    root_->AddNew<doc::Label>("Save")->SetName("hint");
    EXPECT_EQ(Found(R"({"text":"Save"})"), "second") << "what can be pressed comes first";
    root_->Find("second")->Enable(false);
    EXPECT_EQ(Found(R"({"text":"Save"})"), "first") << "nobody can press the other one";
    EXPECT_EQ(Found(R"({"name":"second","includeInactive":true})"), "second");
}

TEST_F(SearchTest, AStepOfATourSaysTheSame) {
    const auto search = Search::Of(Json::ParseObject(R"({"near":"Yes; no","name":"a*","direction":"UP","index":2})"));
    EXPECT_EQ(search->ToString(), R"(Name("a*").Near("Yes; no", Above))");
    const auto again = Search::Read(search->Words());
    ASSERT_TRUE(again) << search->Words();
    EXPECT_EQ(again->Words(), search->Words());
    EXPECT_EQ(again->ToString(), search->ToString());
    Search hidden = *search;
    hidden.includeInactive = hidden.includeOffScreen = true;
    for (const auto& same : {Search::Read(hidden.Words()), Search::Of(hidden.Target())})
        EXPECT_TRUE(same && same->includeInactive && same->includeOffScreen) << hidden.Words();
    for (const char* plain : {"Play; or text=this", "text", "a=b", ""}) EXPECT_FALSE(Search::Read(plain)) << plain;
}

TEST_F(SearchTest, ActionsReachWhatIsDescribed) {
    const Logged expected;
    EXPECT_EQ(Act(R"({"action":"click","text":"SAVE","index":1})"), "done");
    EXPECT_EQ(pressed_, "first");
    EXPECT_EQ(Act(R"({"action":"slider","adjacent":"Engine","value":0.25,"from":0.9})"), "done");
    const auto engine = root_->Find<doc::Slider>("Engine-volume");
    EXPECT_NEAR(engine->Value(), 0.25f, 0.01f);
    EXPECT_EQ(Act(R"({"action":"slider","adjacent":"Engine","value":0.75})"), "done");
    EXPECT_NEAR(engine->Value(), 0.75f, 0.01f);
    const auto quality = root_->Find<doc::Dropdown>("quality");
    EXPECT_EQ(Act(R"({"action":"dropdown","name":"quality","option":2})"), "done");
    EXPECT_EQ(quality->Value(), "Best");
    EXPECT_EQ(Act(R"({"action":"dropdown","name":"quality","option":"High"})"), "done");
    EXPECT_EQ(quality->Value(), "High");
    EXPECT_EQ(
        Act(R"({"action":"waitfor","adjacent":"Engine","direction":"left","expected":"x","seconds":0.1})"),
        R"(expect target "adjacent=Engine; direction=left" "says=x" for=0.1: timed out after 0.1s. There is Save, High)");
}

TEST_F(SearchTest, CanvasesAndTheWorldAreSearchedToo) {
    SceneObject& screen = SceneObject::Create("Screen");
    screen.Add<canvas::Canvas>();
    SceneObject& button = SceneObject::Create("Go", &screen.GetTransform());
    button.Add<canvas::Image>();
    button.Add<canvas::Button>();
    SceneObject::Create("Label", &button.GetTransform()).Add<canvas::Label>().text = "Start engine";
    Run(0.1);
    EXPECT_EQ(Found(R"({"type":"Button","near":"start*"})"), "second") << "not what the text lies on";
    EXPECT_EQ(Found(R"({"text":"start*"})"), "Label");
    EXPECT_EQ(Found(R"({"type":"Image","path":"/Screen/*"})"), "Go");

    SceneObject& crate = SceneObject::Create("Crate");
    EXPECT_EQ(Act(R"({"action":"disable","name":"crat?|Crate"})"), "done");
    EXPECT_FALSE(crate.ActiveSelf());
    EXPECT_EQ(Act(R"({"action":"enable","path":"/Crate"})"), "done");
    EXPECT_TRUE(crate.ActiveSelf());
    EXPECT_EQ(Act(R"({"action":"teleport","name":"Crate","position":[1,2,3,4]})"), "done");
    EXPECT_EQ(crate.GetTransform().Position(), Vec3(1, 2, 3));
}

TEST_F(SearchTest, ActionsSayWhatIsWrong) {
    constexpr const char* kNoTarget =
        "No target specified. Use one or more of: text, name, type, near, adjacent, tag, path, class, any, at";
    const std::pair<const char*, std::string> cases[] = {
        {"", "Empty action"},
        {R"({"text":"Save"})", "Missing 'action' field"},
        {R"({"action":"CLICK"})", kNoTarget},
        {R"({"action":"slider","at":[0.5,0.5]})", kNoTarget},
        {R"({"action":"slider","name":"quality"})", "slider requires 'value' (0-1 normalized)"},
        {R"({"action":"click","at":[1.5,0.5]})", "normalizedPosition.x must be between 0 and 1, got 1.5"},
        {R"({"action":"swipe","direction":"Sideways"})",
         "Unknown swipe direction: 'Sideways'. Valid: left, right, up, down"},
        {R"({"action":"holdkeys","keys":[]})", "holdkeys requires at least one key"},
        {R"({"action":"autoexplore","mode":"Fast"})", "Unknown autoexplore mode: 'fast'. Valid: time, actions, deadend"},
        {R"({"action":"exists","text":"Nobody","seconds":0.1})", "done"},
        {R"({"action":"exists","text":"Nobody","seconds":0.1,"required":true})",
         "exists: element not found — Text(\"Nobody\")"},
    };
    for (const auto& [action, answer] : cases) EXPECT_EQ(Act(action), answer) << action;
    EXPECT_TRUE(Act(R"({"action":"holdkeys","keys":["w","Foo"]})").starts_with("unknown key 'Foo'."));
    EXPECT_FALSE(Input::Held(Key::W)) << "nothing is held";
}

// An interface that draws itself, and tells testers what it shows.
struct Radio final : ISnagwireElementProvider {
    void CollectElements(std::vector<SnagwireElement>& into) const override {
        using enum SnagwireElementRole;
        into.push_back({.id = "radio", .role = Container, .screenRect = {0, 0, 200, 100}});
        into.push_back({.id = "next",
                        .text = "NEXT SONG",
                        .role = Button,
                        .screenRect = {10, 10, 50, 20},
                        .parentId = "radio",
                        .onActivate = [this] { pressed++; }});
        into.push_back({.id = "song", .text = "Gravel", .screenRect = {10, 40, 50, 20}, .visible = false});
    }
    mutable int pressed = 0;
};

// An object whose text stands nowhere that tools could read it.
struct Sign final : Behaviour, ISnagwireElementInfo {
    static void Describe(Type<Sign>& t) { t.Name("Testing.Sign").Base<Behaviour>(); }
    void DescribeElement(SnagwireElementOverrides& own) const override {
        own.text = "FOR SALE", own.name = "price tag", own.enabled = true;
        own.screenRect = Rect{100, 100, 30, 30};
    }
};

TEST_F(SearchTest, OtherInterfacesTellWhatTheyShow) {
    const Radio radio;
    SceneObject::Create("Sign").Add<Sign>();
    const std::pair<const char*, const char*> cases[] = {
        {"text=next*", "/radio/next"}, {"type=Button; near=FOR SALE", "/radio/next"},
        {"name=price tag", "/Sign"},   {"text=FOR SALE", "/Sign"},
        {"text=Gravel", "nothing"},
    };
    for (const auto& [words, path] : cases) {
        const std::vector<Sight> found = Search::Read(words)->FindAll();
        EXPECT_EQ(found.empty() ? "nothing" : found[0].Path(), path) << words;
    }
    EXPECT_TRUE(Ask("POST", "/action", R"({"action":"click","text":"NEXT SONG"})").AsMap()->GetBool("ok"));
    EXPECT_EQ(radio.pressed, 1);
}

}  // namespace
}  // namespace game
