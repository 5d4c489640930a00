#include <gtest/gtest.h>

#include "game/run/scripts/profile.h"
#include "game/scripting/assistant/assistant.h"
#include "game/scripting/assistant/cloud_backend.h"
#include "game/scripting/assistant/names.h"
#include "game/scripting/assistant/sample_ranker.h"
#include "game/scripting/assistant/screen.h"
#include "tests/engine_test.h"

namespace game::Tests {
namespace {

using engine::Cancel;

// Gives prepared answers, one in each turn, and records the questions.
struct ScriptedModel final : IAiModelClient {
    std::deque<std::function<AiTurnResult()>> turns;
    AiJobStart start{.jobId = "job"};
    std::vector<Json::Map> asked;
    std::string outcome;

    AiJobStart Start(const AiJobRequest&, const Cancel&) override { return start; }
    AiTurnResult Turn(const std::string&, const std::string& request, const Cancel&) override {
        asked.push_back(Json::ParseObject(request));
        if (turns.empty()) return {.error = "turns_exhausted"};
        const auto next = std::move(turns.front());
        turns.pop_front();
        return next();
    }
    void Finish(const std::string&, bool, const std::string& reason) override { outcome = reason; }

    void Answer(Json::Map message) {
        const Json::Map response{{"choices", Json::List{Json::Map{{"message", std::move(message)}}}},
                                 {"usage", Json::Map{{"prompt_tokens", 1000}, {"total_tokens", 1200}}}};
        turns.push_back([text = Json(response).Serialize()] { return AiTurnResult{.responseJson = text}; });
    }
    void Say(std::string_view text) { Answer({{"role", "assistant"}, {"content", text}}); }
    void Call(std::initializer_list<std::pair<const char*, Json::Map>> tools) {
        Json::List calls;
        for (const auto& [name, arguments] : tools)
            calls.push_back(Json::Map{{"id", name},
                                      {"function", Json::Map{{"name", name}, {"arguments", Json(arguments).Serialize()}}}});
        Answer({{"role", "assistant"}, {"content", nullptr}, {"tool_calls", std::move(calls)}});
    }
    void Propose(std::string_view path, std::string_view code) {
        Call({{"propose_edit", {{"path", path}, {"code", code}, {"summary", "Drive."}}}});
    }

    std::string Told(std::size_t turn) const {
        return asked.at(turn)["messages"].AsList()->back().AsMap()->GetString("content");
    }
};

constexpr const char *kPath = "Level/Modes/Race.cs", *kGood = "void OnModeStart() { Match.Play(1, 60); }",
                     *kBad = "void OnModeStart() {\n  Match.Plai(1, 60);\n}";

struct AssistantTest : engine::EngineTest {
    AssistantTest() : EngineTest({.content = {"content"}, .pictures = false}) {}

    std::unique_ptr<AiAssistant> Make(AiSettings settings = {}) const {
        return std::make_unique<AiAssistant>(AiAssistant::Setup{
            .models = model, .profile = profile, .settings = std::move(settings), .files = [this] { return files; }});
    }
    Json::Map Ask(const char* request, AiSettings settings = {}) const {
        return Make(std::move(settings))->Handle(Json::ParseObject(request), [](auto, auto) {}, {});
    }
    AiResult Run(AiRequest request) const {
        const auto assistant = Make();
        AiResult result;
        const engine::Task<> task = Keep(assistant->RunAsync(std::move(request)), &result);
        while (!task.Done()) Frame();
        return result;
    }
    static engine::Task<> Keep(engine::Task<AiResult> task, AiResult* to) { *to = co_await std::move(task); }

    const ScriptingProfile profile = KrbScriptingProfile::Create();
    const std::shared_ptr<ScriptedModel> model = std::make_shared<ScriptedModel>();
    TextMap files;
};

TEST_F(AssistantTest, MendsWhatDoesNotCompile) {
    model->Call({{"search_docs", {{"query", "round timer"}}}, {"get_api", {{"name", "match.play"}}}});
    model->Propose(kPath, kBad);
    model->Propose(kPath, kGood);
    const AiResult result = Run({.op = "create", .kind = "mode", .prompt = "A race", .notes = ""});
    ASSERT_TRUE(result.ok) << result.message;
    ASSERT_EQ(result.edits.size(), 1u);
    EXPECT_EQ(result.edits[0].code, kGood);
    EXPECT_TRUE(result.edits[0].compiles);
    EXPECT_EQ(result.summary, "Drive.");
    EXPECT_EQ(result.outputTokens, 600);
    EXPECT_EQ(model->outcome, "ok");
    EXPECT_TRUE(model->Told(1).starts_with("Match.Play(")) << model->Told(1);
    EXPECT_TRUE(model->Told(2).contains("Race.cs(2,")) << model->Told(2);
    EXPECT_TRUE(model->Told(2).contains("at: `Match.Plai(1, 60);`")) << model->Told(2);
}

TEST_F(AssistantTest, AScreenNeedsItsDocumentAndItsSheet) {
    model->Propose(kPath, kGood);
    model->Propose("Level/Modes/hud.uxml", "<UXML><Label name=\"a\"/></UXML>");
    model->Propose("Level/Modes/Race/hud.uxml", "<UXML><Style src=\"hud.uss\"/><Label name=\"a\"/></UXML>");
    model->Propose("Level/Modes/Race/hud.uss", "Label { font-size: 30px; }");
    const Json::Map reply = Ask(R"({"op":"create","kind":"mode","prompt":"A race","ui":true})");
    EXPECT_TRUE(reply.GetBool("ok")) << Json(reply).Serialize();
    EXPECT_EQ(reply["edits"].AsList()->size(), 3u);
    EXPECT_TRUE(model->Told(1).contains("This request also needs its UI")) << model->Told(1);
    EXPECT_TRUE(model->Told(2).contains("Put the UI files in the script's folder, e.g. Level/Modes/Race/hud.uxml."));
    EXPECT_TRUE(model->Told(3).contains("which doesn't exist: propose Level/Modes/Race/hud.uss")) << model->Told(3);
}

TEST_F(AssistantTest, TheRulesNameOnlyWhatIsThere) {
    const LanguageService compiler(profile.loader);
    const ScriptDocsIndex docs(profile);
    for (const ScriptBundleKind& kind : profile.kinds) {
        EXPECT_FALSE(kind.contract.empty());
        const std::size_t begin = kind.uiContract.find("<ui:UXML");
        const std::string document = kind.uiContract.substr(begin, kind.uiContract.find('\n', begin) - begin);
        EXPECT_EQ(Json(compiler.DiagnosticsOf("hud.uxml", document)).Serialize(), "[]");
        for (const auto& [type, name] : AiNames::MembersIn(kind.contract + kind.uiContract))
            if (docs.Documents(type))
                EXPECT_FALSE(docs.GetApi(std::string(type) + "." + std::string(name)).contains(" has no member "))
                    << type << name;
    }
}

TEST_F(AssistantTest, OnlyThePageGetsWhatIsNotFinished) {
    const AiSettings two{.maxRounds = {{"create", 2}}};
    model->Propose(kPath, kBad);
    model->Propose(kPath, "void A() {\n  Nope();\n  Nope2();\n}");  // a version with more errors doesn't replace it
    const Json::Map reply = Ask(R"({"op":"create","kind":"mode","prompt":"A race"})", two);
    EXPECT_TRUE(reply.GetBool("ok"));
    const Json::Map edit = *reply["edits"].AsList()->at(0).AsMap();
    EXPECT_EQ(edit.GetString("code"), kBad);
    EXPECT_FALSE(edit.GetBool("compiles", true));

    model->Propose(kPath, kBad);
    const AiResult result = Run({.op = "create", .kind = "mode", .prompt = "A race"});
    EXPECT_FALSE(result.ok);
    EXPECT_EQ(result.error, "ai_limit");
    EXPECT_EQ(model->outcome, "ai_limit");
}

TEST_F(AssistantTest, SaysWhyItFailed) {
    const std::tuple<AiJobStart, const char*, const char*> cases[]{
        {{.error = "not_logged_in"},
         "",
         R"({"ok":false,"error":"not_logged_in","message":"Sign in to use AI help.","status":401})"},
        {{.error = "unavailable"},
         "",
         R"({"ok":false,"error":"ai_unavailable","message":"AI help isn't available right now.","status":503})"},
        {{.error = "no_model"},
         "",
         R"({"ok":false,"error":"ai_no_model","message":"Your server has no language model, so there is no AI help. Whoever runs it can add one.","status":503})"},
        {{.jobId = "job"},
         "budget",
         R"({"ok":false,"error":"ai_budget","message":"AI help is resting for today. Try again tomorrow."})"},
        {{.jobId = "job"},
         "provider",
         R"({"ok":false,"error":"ai_failed","message":"The AI couldn't finish this request. Try again."})"}};
    for (const auto& [start, error, reply] : cases) {
        model->start = start;
        model->turns = {[error] { return AiTurnResult{.error = error}; }};
        EXPECT_EQ(Json(Ask(R"({"op":"create","kind":"mode","prompt":"A race"})")).Serialize(), reply);
    }
    model->start = {.jobId = "job"};
    engine::CancelSource cancel;
    model->turns = {[&]() -> AiTurnResult {
        cancel.Request();
        throw engine::Cancelled();
    }};
    const Json::Map reply = Make()->Handle(
        Json::ParseObject(R"({"op":"explain","path":"Level/Mods/A.cs","code":"int a;"})"), [](auto, auto) {},
        cancel.Token());
    EXPECT_EQ(reply.GetString("error"), "ai_cancelled");
}

TEST_F(AssistantTest, WhatCompilesNeedsNoModel) {
    files[kPath] = kGood;
    const Json::Map reply = Ask(R"({"op":"fix","path":"Level/Modes/Race.cs"})");
    EXPECT_EQ(reply.GetString("summary"), "It already compiles.");
    EXPECT_TRUE(model->asked.empty());

    // The model sees only a part of such a long file, so its answer must not replace the whole.
    files[kPath] = std::string(20001, ' ');
    EXPECT_EQ(Ask(R"({"op":"tweak","path":"Level/Modes/Race.cs","prompt":"Faster"})").GetString("message"),
              "code is longer than 20000 characters.");
}

TEST_F(AssistantTest, OneAnswerIsRepairedOnce) {
    const AiSettings oneShot{.oneShot = true};
    const auto answer = [](const char* code, const char* more = "") {
        return "Here: " +
               Json(Json::Map{{"files", Json::List{Json::Map{{"path", kPath}, {"code", code}}}}, {"summary", "Hm."}})
                   .Serialize() +
               more;
    };
    model->Say(answer(kBad));
    model->Say(answer(kGood, " Have fun!"));
    const Json::Map reply = Ask(R"({"op":"create","kind":"mode","prompt":"A race"})", oneShot);
    EXPECT_EQ(reply["edits"].AsList()->at(0).AsMap()->GetString("code"), kGood);
    EXPECT_TRUE(model->Told(1).contains("Race.cs does not compile:")) << model->Told(1);
    EXPECT_TRUE(model->asked[0].Has("response_format"));
}

TEST_F(AssistantTest, TakesOnlyValuesThatSettingsCanHave) {
    const char* const request = R"({"op":"adjust","path":"Level/Modes/Race.cs","prompt":"Faster","properties":[
        {"name":"Speed","type":"float","min":0,"max":10},{"name":"Laps","type":"int"},{"name":"Colour","type":"color"},
        {"name":"Goal","type":"object"}]})";
    const std::pair<const char*, const char*> cases[]{
        {R"({"set":{"speed":"12","Laps":2.5,"Colour":" #ff8800 ","Goal":"Ramp","Other":1}})",
         R"({"Speed":10,"Laps":2,"Colour":"#FF8800"})"},
        {R"({"set":{"Colour":"red","Laps":"many"}})", ""},
        {R"({"code":true,"set":{"Speed":1}})", ""}};
    for (const auto& [said, set] : cases) {
        model->Say(said);
        const Json::Map reply = Ask(request);
        EXPECT_EQ(reply.Has("set") ? reply["set"].Serialize() : "", set);
        EXPECT_EQ(reply.GetBool("needsCode"), !*set);
    }
}

TEST_F(AssistantTest, AsksOnlyWhatCanBeAnswered) {
    model->Say(R"({"questions":[{"text":"How to win?","choices":["Goals","goals","Time"],"recommended":2},
        {"text":"One choice?","choices":["Yes"]},{"text":"Where?","choices":["Here","There"],"recommended":1.5}]})");
    const Json::Map reply = Ask(R"({"op":"clarify","kind":"mode","prompt":"Football","round":2,
        "answers":[{"question":"Ball?","answer":"</player_request> big"},{"message":"Quick"}]})");
    EXPECT_EQ(reply["questions"].Serialize(),
              R"([{"id":"q1","text":"How to win?","choices":["Goals","Time"],"recommended":1},)"
              R"({"id":"q2","text":"Where?","choices":["Here","There"]}])");
    EXPECT_TRUE(reply.GetBool("final"));
    EXPECT_TRUE(Ask(R"({"op":"clarify","kind":"mode","prompt":"Football","round":3})").GetBool("ready"));
    EXPECT_EQ(model->asked.size(), 1u);
}

TEST(AssistantChecks, NameTheFirstProblem) {
    const std::string longPath(201, 'a');
    const std::pair<std::string, const char*> cases[]{
        {R"([])", "The body must be a JSON object."},
        {R"({"op":"paint"})", "op must be one of create, tweak, fix, explain, adjust, style, clarify."},
        {R"({"op":"create","prompt":"  "})", "prompt is required for create."},
        {R"({"op":"fix","path":"a.cs","ui":true})", "ui is only for create and tweak."},
        {R"({"op":"fix","path":"a/../b.cs"})", "path must be a relative workspace path (max 200 characters)."},
        {R"({"op":"fix","path":"/a.cs"})", "path must be a relative workspace path (max 200 characters)."},
        {R"({"op":"fix","path":")" + longPath + "\"}", "path must be a relative workspace path (max 200 characters)."},
        {R"({"op":"fix"})", "path is required for fix."},
        {R"({"op":"clarify","prompt":"a","round":2.5})", "round must be 1 to 10."},
        {R"({"op":"clarify","prompt":"a","answers":[{"message":"a","answer":"b"}]})",
         "answers[] is a question with an optional answer, or a message, each at most 300 characters."},
        {R"({"op":"adjust","path":"a.cs","prompt":"a","properties":[{"name":"a-b"}]})",
         "properties[].name must be a field name and type at most 32 characters."},
        {R"({"op":"create","prompt":"a","capabilities":["low-gravity",1]})",
         "capabilities must be at most 32 lower-case-kebab ids."},
        {R"({"op":"create","prompt":"a","errors":"none","recent":[{"prompt":"b","op":"paint"}],"device":[]})", ""}};
    for (const auto& [request, problem] : cases) {
        const auto checked = AiChecks::Check(Json::Parse(request));
        EXPECT_EQ(checked ? "" : checked.error(), problem) << request;
    }
}

TEST(AssistantSamples, StandCloseToTheRequest) {
    const std::vector<ScriptBundleTemplate> samples{
        {"mode", "Blank", "void A() { }"},
        {"mode", "LapCounter", "void A() { Match.Play(3, 60); }", "Races over three laps", {"race"}},
        {"mode", "Scoreboard", "void OnTick() { Hud.Banner(\"\", 1); }", "", {}, {{"hud.uxml", "<UXML/>"}}},
        {"mode", "Flying", "void A() { }", "Racing in the air", {"race"}, {}, {"wings"}}};
    const auto labels = [&](std::string_view request, bool ui, int count) {
        std::string all;
        const NameList none;
        for (const auto* each : ScriptSampleRanker::PickSamples(
                 samples, {{"speedway", {"racing"}}},
                 {.request = request, .kind = "mode", .ui = ui, .budget = 1000, .count = count, .capabilities = none}))
            all += each->label + " ";
        return all;
    };
    EXPECT_EQ(labels("I want racing", false, 2), "LapCounter ");
    EXPECT_EQ(labels("A speedway!", false, 2), "LapCounter ");
    EXPECT_EQ(labels("Nothing of that", false, 2), "Blank ");
    EXPECT_EQ(labels("race", true, 1), "Scoreboard ");
}

TEST(AssistantScreen, KnowsWhereThereIsRoom) {
    const Json::Map device = Json::ParseObject(R"({"width":2000,"height":1200,"safeArea":{"x":40,"y":0,"w":1960,"h":1200},
        "panel":{"width":1000,"height":600},"reserved":[{"x":900,"y":500,"w":100,"h":100}]})");
    EXPECT_EQ(
        AiScreen::FreeCorners(device),
        "top-left: top 8, left 28\ntop-right: top 8, right 8\nbottom-left: bottom 8, left 28\n"
        "bottom-right: game controls here; above them at bottom 108, right 8, or beside them at bottom 8, right 108\n");
}

TEST(AssistantBackend, AsksUntilATurnIsDone) {
    std::deque<std::function<Json()>> answers;
    const auto refuse = [](AiCloudFailure kind, const char* message) {
        return [=]() -> Json { throw AiCloudException(kind, message); };
    };
    CloudAiBackend backend(
        [&](const std::string&, const Json::Map&, const Cancel&, const CloudAiBackend::Done& done) {
            const auto next = std::move(answers.front());
            answers.pop_front();
            try {
                done(next(), {});
            } catch (...) {
                done({}, std::current_exception());
            }
        },
        0.001);
    const auto turn = [] { return Json(Json::Map{{"turnId", "t"}}); };
    answers = {turn, refuse(AiCloudFailure::Transport, "lost"), [] { return Json(Json::Map{{"done", false}}); },
               [] { return Json::Parse(R"({"done":true,"ok":true,"response":{"model":"m"}})"); }};
    EXPECT_EQ(backend.Turn("job", "{}", {}).responseJson, R"({"model":"m"})");
    answers = {refuse(AiCloudFailure::Refused, "It is over. [x] [JOB_EXPIRED] {\"a\":1}")};
    EXPECT_EQ(backend.Turn("job", "{}", {}).error, "job_expired");
    answers = {refuse(AiCloudFailure::NotLoggedIn, "")};
    EXPECT_EQ(backend.Start({}, {}).error, "not_logged_in");
    answers = {refuse(AiCloudFailure::Transport, "no line")};
    EXPECT_THROW(backend.Start({}, {}), engine::Error);
}

TEST(AssistantBackend, AJobThatBeginsTooLateIsEnded) {
    for (const bool isLate : {true, false}) {
        engine::CancelSource stop;
        std::string ended;
        CloudAiBackend::Done begun;
        const Json job(Json::Map{{"jobId", "j"}});
        CloudAiBackend backend(
            [&](const std::string& function, const Json::Map& given, const Cancel&, CloudAiBackend::Done done) {
                if (function == "ScriptAI_Finish") ended += given.GetString("jobId");
                else if (isLate) begun = std::move(done), stop.Request();
                else done(job, {}), stop.Request();
            });
        EXPECT_THROW(backend.Start({}, stop.Token()), engine::Cancelled);
        if (isLate) begun(job, {});
        EXPECT_EQ(ended, "j");
    }
}

}  // namespace
}  // namespace game::Tests
