#include "game/framework/qa/tool_registry.h"

#include "engine/types/type.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

enum class ToolSeason { Spring, Autumn };
void Describe(Type<ToolSeason>& t) {
    t.Name("ToolSeason").Value("Spring", ToolSeason::Spring).Value("Autumn", ToolSeason::Autumn);
}

namespace {

Vec3 Plant(int trees, ToolSeason season, std::optional<double> metres, std::string kind) {
    return {float(trees), float(season), float(metres.value_or(-1) + double(kind.size()))};
}
Task<int> Late() {
    co_await NextFrame();
    co_return 7;
}
Task<> Never() { co_await RealSeconds(1e6); }
void Break(bool really) {
    if (really) throw ArgumentError("It broke");
}

const SnagwireTool plant{{.name = "plant"}, {{"trees"}, {"season"}, {"metres"}, {"kind", "", "oak"}}, &Plant},
    late{{.name = "late", .kind = SnagwireToolKind::Probe}, {}, &Late}, never{{.name = "never"}, {}, &Never},
    breaks{{.name = "break"}, {{"really"}}, &Break};

class ToolRegistryTest : public EngineTest {
protected:
    static Task<> Keep(std::string name, Json::Map arguments, std::shared_ptr<SnagwireToolRegistry::CallResult> to) {
        *to = co_await SnagwireToolRegistry::CallAsync(std::move(name), std::move(arguments), 0.2);
    }
    static std::string Call(std::string name, std::string_view arguments) {
        const auto result = std::make_shared<SnagwireToolRegistry::CallResult>();
        const Task<> call = Keep(std::move(name), Json::ParseObject(arguments), result);
        for (int frame = 0; frame < 60 && !call.Done(); frame++) Frame();
        return std::to_string(result->status) + " " + result->body;
    }
};

TEST_F(ToolRegistryTest, ArgumentsMustBeWhatAToolTakes) {
    const struct {
        const char *name, *arguments, *answer;
    } cases[] = {
        {"plant", R"({"trees":5.0,"season":"autumn"})", "200 [5,1,2]"},
        {"plant", R"({"trees":1,"season":"Spring","metres":2.5,"kind":null})", "200 [1,0,5.5]"},
        {"plant", R"({"trees":5.5,"season":"Spring"})", R"(arg \"trees\" must be integer, got 5.5)"},
        {"plant", R"({"trees":"5","season":"Spring"})", R"(must be integer, got \"5\")"},
        {"plant", R"({"trees":5e9,"season":"Spring"})", R"(must be integer, got 5)"},
        {"plant", R"({"trees":5,"season":"Winter"})", R"(must be string (one of Spring, Autumn), got \"Winter\")"},
        {"plant", R"({"trees":5})", R"(missing required arg \"season\"; plant takes {trees, season, metres?, kind?})"},
        {"plant", R"({"trees":5,"season":"Spring","x":1})", R"(400 {"error":"bad_args","message":"unknown arg \"x\")"},
        {"Plant", "{}", R"(404 {"error":"unknown_tool","message":"no game tool named \"Plant\""})"},
        {"late", "{}", "200 7"},
        {"late", R"({"x":1})", "late takes no args"},
        {"never", "{}", R"(504 {"error":"timeout","message":"never did not finish within 0.2s"})"},
        {"break", R"({"really":false})", R"(200 {"ok":true})"},
        {"break", R"({"really":true})", R"(500 {"error":"It broke","type":"ArgumentError")"},
    };
    for (const auto& [name, arguments, answer] : cases)
        EXPECT_TRUE(Call(name, arguments).contains(answer)) << name << arguments << ": " << Call(name, arguments);
}

TEST_F(ToolRegistryTest, TheManifestSaysWhatEachTakes) {
    const std::string manifest = SnagwireToolRegistry::Manifest().Serialize();
    EXPECT_TRUE(manifest.contains(
        R"("input_schema":{"type":"object","properties":{"trees":{"type":"integer"},"season":{"type":"string","enum":["Spring","Autumn"]},"metres":{"type":"number"},"kind":{"type":"string","default":"oak"}},"required":["trees","season"],"additionalProperties":false})"))
        << manifest;
}

}  // namespace
}  // namespace game
