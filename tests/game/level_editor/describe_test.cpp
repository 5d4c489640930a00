#include "engine/ui/doc/controls.h"
#include "game/modes/editor/describe/describe_host.h"
#include "game/modes/editor/describe/level.h"
#include "game/modes/editor/describe/level_lookups.h"
#include "game/modes/editor/describe/level_routes.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/screens/scripts/describe_panel.h"
#include "game/scripting/assistant/kit.h"
#include "tests/game/level_editor/editor_fixture.h"

namespace game {
namespace {

using namespace AiLevelRoutes;

AiLevelSnapshot Course() {
    AiLevelSnapshot level{.name = "Mud\nBowl", .size = Vec3{2.5f, 3.5f, -2.5f}};
    for (int i = 0; i < 3; i++)
        level.objects.push_back({.name = "Gate", .type = "checkpoint", .position = {float(i) * 10, 0, 0}});
    level.objects.push_back({.name = std::string(80, 'x'), .type = "", .position = {100, 0, kInfinity}, .tags = {"Loud"}});
    return level;
}

TEST(LevelAnswers, AnOverviewStaysShort) {
    AiLevelSnapshot level = Course();
    EXPECT_EQ(Json(Overview(level)).Serialize(),
              R"({"name":"Mud Bowl","size":[2,4,-2],"objects":4,"types":{"checkpoint":3,"object":1}})");
    for (int i = 0; i < 30; i++) level.objects.push_back({.name = "Odd", .type = "type " + std::to_string(i)});
    for (int i = 0; i < 20; i++)
        level.entries.push_back({.name = std::string(60, 'n'), .kind = "mod", .path = {}, .on = i < 15});
    const Json::Map full = Overview(level);
    EXPECT_LE(Json(full).Serialize().size(), 1200u);
    EXPECT_EQ(full.GetInt("off"), 5);
    EXPECT_EQ(full.GetInt("moreTypes") + int(full["types"].AsMap()->Size()), 32);
    EXPECT_EQ(full.GetInt("moreOn") + int(full["on"].AsMap()->Find("mod")->AsList()->size()), 15);
}

TEST(LevelAnswers, ObjectsAreFoundPageByPage) {
    const AiLevelSnapshot level = Course();
    const std::pair<TextMap, const char*> cases[]{
        {{{"type", "CheckPoint"}, {"limit", "0"}},
         R"({"objects":[{"name":"Gate","type":"checkpoint","pos":[0,0,0],"same":3}],"total":3,"next":"1"})"},
        {{{"near", "11, 0, 0"}, {"radius", "5"}},
         R"({"objects":[{"name":"Gate","type":"checkpoint","pos":[10,0,0],"d":1,"same":3}],"total":1})"},
        {{{"near", "25,0,0"}, {"limit", "1"}},  // the nearest first
         R"({"objects":[{"name":"Gate","type":"checkpoint","pos":[20,0,0],"d":5,"same":3}],"total":4,"next":"1"})"},
        {{{"text", "loud"}, {"after", "1e99"}}, R"({"objects":[],"total":1})"},
        {{{"near", "11,0"}}, R"({"error":"near must be x,y,z or an object's name."})"},
        {{{"near", "gate"}, {"type", "object"}, {"radius", "1"}}, R"({"objects":[],"total":0})"},
    };
    for (const auto& [asked, answer] : cases) EXPECT_EQ(Json(FindObjects(level, asked)).Serialize(), answer);
}

// Long names are cut in lists. Details must be found by the cut name.
TEST(LevelAnswers, DetailsAreThereForTheAsking) {
    struct Context final : IAiLevelContext {
        AiLevelSnapshot Snapshot() override { return Course(); }
        std::optional<Json::Map> Details(const std::string& name) override {
            return Json::Map{{"scale", Json::List{1.005, 2}}, {"asked", int64_t(name.size())}};
        }
    } level;
    const std::string cut(64, 'x');
    EXPECT_EQ(Json(Answer(level, "get_object", {{"name", cut}})).Serialize(),
              R"({"name":")" + cut + R"(","type":"object","pos":[100,0,0],"tags":["Loud"],"fields":["asked","scale"]})");
    const Json::Map some = Answer(level, "get_object", {{"name", cut}, {"fields", " asked,soul, asked"}});
    EXPECT_EQ(some.GetInt("asked"), 80);
    EXPECT_EQ(some["unknown"], Json(Json::List{"soul"}));
    EXPECT_EQ(Answer(level, "get_entry", {{"name", "Tag"}}).GetString("message"), "There is no mode or mod called Tag.");
}

class DescribeLevelTest : public EditorTest {
protected:
    void SetUp() override {
        EditorTest::SetUp();
        Open(Template("Empty Field"));
    }
    static ScriptedModeData& Data() { return *Find::First<ScriptedModeData>(Inactive::Include); }
};

TEST_F(DescribeLevelTest, TheLevelIsToldInPlainWords) {
    const std::pair<const char*, const char*> types[]{
        {"Ramp (3)", "ramp"}, {"Big Ramp_02", "big_ramp"}, {"Crate 7 (2)", "crate_7"}, {"42", "object"}, {"a)", "a)"}};
    for (const auto& [name, type] : types) EXPECT_EQ(KrbAiLevel::TypeWord(name), type);

    SceneObject& prop = SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath("Props/Ramps/kicker"));
    prop.SetName("Old Kicker 2");
    Selection::SelectObject(&prop);
    Data().AddEntry(true, {});
    const AiLevelSnapshot level = KrbAiLevel().Snapshot();
    EXPECT_EQ(level.selected, "Old Kicker 2");
    EXPECT_EQ(level.here, prop.GetTransform().Position());
    EXPECT_EQ(std::ranges::count(level.objects, "old_kicker", &AiLevelObject::type), 1);
    EXPECT_EQ(level.entries.at(0).kind, "mod");
    const Json::Map details = KrbAiLevel().Details("Old Kicker 2").value();
    EXPECT_TRUE(details.Has("bounds"));
    EXPECT_FALSE(KrbAiLevel().Details("None"));
}

TEST_F(DescribeLevelTest, WhatIsMadeBecomesOneUndoStep) {
    KrbAiDescribe& host = Data().GetObject().Add<KrbAiDescribe>();
    const std::string id = host.Add({.kind = "mode", .name = "Duel", .source = "public int Laps = 3;"});
    EXPECT_EQ(Data().ModeToPlay()->id, id);
    EXPECT_EQ(host.Entry(id)->properties.at(0).field, "Laps");
    EXPECT_EQ(host.Apply(id, {.kind = "mode", .name = "Duel", .source = "int a;", .values = {{"Laps", "4"}}}), id);
    UndoManager::Undo();
    EXPECT_EQ(host.Entry(id)->source, "public int Laps = 3;");
    UndoManager::Undo();
    EXPECT_FALSE(host.Entry(id));
    EXPECT_NE(host.Apply(id, {.kind = "mod", .name = "Again"}), id);  // it returns with another id
    EXPECT_EQ(Data().Mods().at(0)->name, "Again");
}

// The slider's value is applied a moment later, when the level may be closed already.
TEST_F(DescribeLevelTest, ClosesWhileASettingMoves) {
    KrbAiDescribe& host = Data().GetObject().Add<KrbAiDescribe>();
    const std::string id = host.Add({.kind = "mode", .name = "Duel", .source = "public int Laps = 3; // 1..9"});
    KrbAiDescribe::Open(Data(), "mode", id);
    const AiDescribePanel* panel = nullptr;
    for (int frame = 0; frame < 300 && !panel; frame++) Frame(), panel = UXMLDialog::FindOpen<AiDescribePanel>();
    ASSERT_TRUE(panel);
    const auto sliders = panel->Root()->FindAll<doc::IntegerSlider>();
    ASSERT_EQ(sliders.size(), 1u);
    sliders[0]->Set(5);
    DestroyNow(&Data().GetObject());
    Frame();
    EXPECT_FALSE(Find::First<AiDescribePanel>(Inactive::Include));
}

TEST_F(DescribeLevelTest, AnIdeaThatWasStoppedComesBack) {
    struct Host final : IAiDescribeHost, std::enable_shared_from_this<Host> {  // works until it is told to stop
        Task<AiResult> RequestAsync(AiRequest request, Progress, Cancel cancel) override {
            if (request.op == "clarify" && request.round == 1)
                co_return AiResult{.ok = true, .questions = {{"a", "How long?"}}};
            co_await Until([cancel] { return cancel.Requested(); });
            throw Cancelled();
        }
        std::string DeviceJson() override { return "{}"; }
        std::optional<AiEntryInfo> Entry(const std::string&) override { return std::nullopt; }
        std::string Add(const AiSnapshot&) override { return ""; }
        std::string Apply(const std::string&, const AiSnapshot&) override { return ""; }
        void Remove(const std::string&) override {}
        bool Testing() override { return false; }
        std::optional<std::string> StartTest(const std::string&) override { return std::nullopt; }
    };
    const auto host = std::make_shared<Host>();
    const auto talk = std::make_shared<AiDescribe>(*host);
    AiDescribePanel& panel = AiDescribePanel::Create(talk);
    for (int frame = 0; frame < 300 && !panel.IsWired(); frame++) Frame();
    const auto prompt = panel.Root()->Find<doc::TextField>("describe-prompt");
    prompt->Set("A duel");
    Press("describe-send");
    EXPECT_EQ(prompt->Value(), "");
    EXPECT_TRUE(talk->Asking());
    Press("describe-send");
    EXPECT_TRUE(talk->Busy());
    Press("describe-stop");
    for (int frame = 0; frame < 300 && talk->Busy(); frame++) Frame();
    EXPECT_EQ(prompt->Value(), "A duel");
    talk->Stop();
    DestroyNow(&panel.GetObject());
}

}  // namespace
}  // namespace game
