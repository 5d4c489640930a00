#include <gtest/gtest.h>

#include "game/run/scripts/environment.h"
#include "game/scripting/host/ui/markup.h"
#include "game/scripting/ide/server.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"

namespace game::Tests {
namespace {

struct ScriptRoutes : engine::EngineTest {};

// Sends the page's requests in their usual order.
TEST_F(ScriptRoutes, AnswerThePage) {
    IdeOptions options;
    options.loader = ScriptEnvironment::Loader();
    Workspace files;
    IdeLogBuffer log;
    IdeRouter router(options, files, log);

    const std::string svg = "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 8 8'>";
    const auto put = [](const std::string& path, const std::string& content) {
        return Json(Json::Map{{"path", path}, {"content", content}}).Serialize();
    };
    const struct {
        std::string method, target, body;
        int status;
        std::string answer;
    } cases[]{
        {"PUT", "/api/file", put("Level/Modes/A.cs", "int laps;"), 200, "true"},
        {"GET", "/api/file?path=Level%2FModes%2FA.cs", "", 200, "int laps;"},
        {"GET", "/api/file?path=Level%2FModes%2FB.cs", "", 404, "not found"},
        {"PUT", "/api/file", put("../A.cs", ""), 403, "error"},
        {"POST", "/api/rename", R"({"path": "Level/Modes/A.cs", "newPath": "Level/Modes/C.cs"})", 200, "C.cs"},
        {"POST", "/api/search", R"({"query": "LAPS"})", 200, "C.cs"},
        {"POST", "/api/complete", R"({"text": "void A() { Match.", "line": 1, "column": 18})", 200, "AddPoints"},
        {"PUT", "/api/file", put("A/icon.svg", svg + "\n  <circle cx='4' cy='4' r='2'/>\n</svg>"), 200, "true"},
        {"PUT", "/api/file", put("A/drawn.svg", svg + "<!-- by a program --><script>1</script></svg>"), 200, "were removed"},
        {"PUT", "/api/file", put("A/bad.svg", svg), 400, "diagnostics"},
        {"POST", "/api/file", "{", 500, "error"},
        {"DELETE", "/api/layout", "", 404, "Not found"},
    };
    for (const auto& each : cases) {
        const IdeReply reply = router.Handle(IdeRequest::Make(each.method, each.target, each.body));
        EXPECT_EQ(reply.status, each.status) << each.target << each.body << "\n" << reply.body;
        EXPECT_TRUE(reply.body.contains(each.answer)) << each.target << "\n" << reply.body;
    }
    EXPECT_TRUE(UiMarkup::Diagnostics("icon.svg", files.Read("A/icon.svg")).empty()) << "as documents take it";
    EXPECT_FALSE(files.Exists("A/bad.svg"));
}

TEST_F(ScriptRoutes, ObjectsGetScriptsWhereTheGameHasSuchObjects) {
    Workspace files;
    const auto ask = [&](IdeOptions options, const char* method, const char* path) {
        return ScriptIdeServer(files, std::move(options)).Dispatch(method, path, R"({"id": "gate"})").body;
    };
    EXPECT_EQ(ask({}, "GET", "/api/objects"), R"({"objects":[]})");
    EXPECT_EQ(ask({}, "POST", "/api/attach"), R"({"ok":false,"error":"Attaching scripts isn't available in this host."})");
    IdeOptions options;
    options.objectCatalogProvider = [] { return R"([{"id":"gate"}, 7])"; };
    options.attachHandler = [](const std::string& id) { return id == "gate" ? R"({"ok":true,"file":"gate.cs"})" : ""; };
    EXPECT_EQ(ask(options, "GET", "/api/objects"), R"({"objects":[{"id":"gate"}]})");
    EXPECT_EQ(ask(options, "POST", "/api/attach"), R"({"ok":true,"file":"gate.cs"})");
}

TEST_F(ScriptRoutes, APageHearsThatItsTextWasNotSaved) {
    const engine::Logged expected;
    struct Full final : IWorkspaceStore {
        std::optional<std::string> Load() override { return {}; }
        void Save(const std::string&) override { throw engine::Error("No space left"); }
    };
    Workspace files(std::make_shared<Full>());
    ScriptIdeServer server(files, {});
    const IdeReply reply = server.Dispatch("PUT", "/api/file", R"({"path": "A.cs", "content": "int a;"})");
    EXPECT_EQ(reply.status, 507);
    EXPECT_TRUE(reply.body.contains("No space left"));
    EXPECT_TRUE(server.Dispatch("GET", "/api/logs").body.contains(R"("unsaved":"No space left")"));
}

TEST_F(ScriptRoutes, TemplatesThatComeLateAreOffered) {
    std::string label = "Tag";
    IdeOptions options;
    options.layout = [&] {
        IdeLayout layout;
        layout.sections = {{.id = "modes", .templates = {{{.id = "T", .label = label}}}}};
        return layout;
    };
    Workspace files;
    ScriptIdeServer server(files, options);
    label = "King of the Hill";
    for (const char* path :
         {"/api/layout", "/api/library/list?source=templates", "/api/library/item?source=templates&id=modes/T"})
        EXPECT_TRUE(server.Dispatch("GET", path).body.contains(label)) << path;
}

TEST_F(ScriptRoutes, APageLearnsWhatTheDesignerCanShow) {
    const auto ask = [](IdeOptions options) {
        options.layout = [] { return IdeLayout{.ui = IdeUiDesign{.render = true}}; };
        Workspace files;
        return ScriptIdeServer(files, std::move(options)).Dispatch("GET", "/api/layout").body;
    };
    EXPECT_TRUE(ask({}).contains(R"("ui":null)"));
    const std::string layout = ask({.designer = [](const IdeRequest&) { return IdeReply(); }});
    EXPECT_TRUE(layout.contains(R"("device":true,"backdrop":true,"highlight":true)")) << layout;
}

TEST_F(ScriptRoutes, NobodyIsHeardUnlessSomebodyWantsIt) {
    Workspace files;
    EXPECT_EQ(ScriptIdeServer(files, {}).Url(), "");

    // Other users of the same machine can reach the game's ports, too.
    const ScriptIdeServer server(files, {.listen = true});
    const std::string invitation = server.Url(), page = invitation.substr(0, invitation.find('?'));
    const auto statusOf = [](const std::string& url) {
        const engine::WebCall call = engine::Web::Send({.url = url});
        while (!call.Done()) Frame();
        return call.Reply().status;
    };
    EXPECT_TRUE(invitation.starts_with("http://127.0.0.1:"));
    EXPECT_EQ(statusOf(page), 403);
    EXPECT_EQ(statusOf(page + "api/tree"), 403);
    EXPECT_EQ(statusOf(page + "?open="), 403);
    EXPECT_NE(statusOf(invitation), 200) << "only for a browser, which keeps the cookie";
    EXPECT_NE(server.Url(), invitation);
}

}  // namespace
}  // namespace game::Tests
