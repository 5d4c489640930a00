// Tests content that testers upload and try in a running game.
#include "engine/net/base64.h"
#include "engine/render/texture.h"
#include "engine/scene/mesh.h"
#include "game/framework/core/time_scale.h"
#include "game/framework/qa/test_reset.h"
#include "game/qa/remote/value_json.h"
#include "tests/game/qa/remote_test.h"

using namespace engine;

namespace game {
namespace {

const MeshData& DataOf(const Json& answer) { return ObjectAs<Mesh>(answer.AsMap()->GetInt("instanceId")).Data(); }

TEST_F(RemoteTest, ATesterBringsHisOwnModels) {
    const auto upload = [&](std::string_view text) {
        return Ask("POST", "/inspector/upload-asset?type=Mesh&name=ramp", ToBase64(AsBytes(text)));
    };
    const std::string corners = "# a ramp\nv 0 0 0\r\nv 0 1 0\nv 1 1 0 1\nv 1 0 0\nvt 0.5 1\n";
    const Json square = upload(corners + "usemtl paint\nf 1/1 2 3 4\n");
    EXPECT_EQ(square.AsMap()->GetInt("triangleCount"), 2) << square.Serialize();
    EXPECT_EQ(DataOf(square).uv[0], Vec2(0.5f, 1));
    EXPECT_EQ(DataOf(square).normals[0], Vec3(0, 0, -1)) << "worked out, towards who sees it clockwise";
    EXPECT_EQ(DataOf(upload(corners + "vn 1 0 0\nf -4//1 -3//-1 -2\n")).normals[0], Vec3(1, 0, 0));
    EXPECT_EQ(upload(corners + "f 1 2 9 4\nf 1 2 3").AsMap()->GetInt("triangleCount"), 1) << "there is no corner 9";

    for (const char* damaged : {"f 1 2 3 4 1", "f 1 2 99999999999", "f / / /", "v 1 2 x\nf 1 2 3", "v nan 0 0", "\xff\xfe"})
        EXPECT_TRUE(upload(corners + damaged).AsMap()->Has("error")) << damaged;
}

TEST_F(RemoteTest, LinesOfScriptRunInTheirSandbox) {
    const auto output = [&](const std::string& lines) {
        return Ask("POST", "/run", lines).AsMap()->GetString("output", "failed");
    };
    EXPECT_EQ(output("var sum = 0; foreach (var n in new List<int> { 1, 2, 3 }) sum += n; sum"), "6");
    EXPECT_EQ(output("{ var block = 1; }"), "") << "no JSON, though it begins like it";
    EXPECT_EQ(output(" \n"), "");
    EXPECT_EQ(output("System.IO.File.ReadAllText(\"/etc/passwd\")"), "failed");
    EXPECT_EQ(output("while (true) {}"), "failed");

    const Json wrong = Ask("POST", "/run", "1;\nthrow new Exception(\"flat tyre\")");
    EXPECT_TRUE(wrong.Serialize().contains("flat tyre")) << wrong.Serialize();
    const Json found = Ask("POST", "/diagnose", "var a = 1;\nhonk();");
    const Json::Map& first = *(*(*found.AsMap())["diagnostics"].AsList()).at(0).AsMap();
    EXPECT_EQ(first.GetInt("line"), 2);
    EXPECT_EQ(first.GetString("severity"), "error");
}

TEST_F(RemoteTest, AResetGoesOnAfterAFailure) {
    static bool fails = false;
    static const SnagwireTestResetAttribute failing{"Horn", [] {
                                                        if (fails) throw Error("it is stuck");
                                                    }};
    Ask("POST", "/settings/time", R"({"timeScale":0.25})");
    const int all = Ask("POST", "/test/reset").AsMap()->GetInt("called");
    EXPECT_EQ(Timescale::Normal(), 1);
    fails = true;
    const Json answer = Ask("POST", "/test/reset");
    fails = false;
    EXPECT_EQ(answer.AsMap()->GetInt("called"), all - 1);
    EXPECT_EQ(answer.AsMap()->GetString("error"), "Horn: it is stuck; ");
}

}  // namespace
}  // namespace game
