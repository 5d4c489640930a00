#include <gtest/gtest.h>

#include "engine/assets/assets.h"
#include "engine/assets/maker.h"
#include "engine/core/log.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/mesh_file.h"
#include "engine/scene/scene_object.h"
#include "tests/engine_test.h"

namespace game::make {
namespace {

using namespace engine;

// With all that the game loads, so that recipes can name each other.
class MakersTest : public EngineTest {
protected:
    MakersTest() : EngineTest({.content = {"content"}, .pictures = false}) {}

    static MadeFiles Make(const std::string& name) { return Assets::Make(name, AsText(Assets::Read(name).value())); }
    static std::vector<std::string> All(std::string_view folder, std::string_view extension) {
        std::vector<std::string> names;
        for (const std::string& name : Assets::Names(folder))
            if (name.ends_with(extension)) names.push_back(name);
        return names;
    }
};

float AreaOf(const MeshData& mesh) {
    float area = 0;
    for (std::size_t i = 0; i < mesh.indices.size(); i += 3) {
        const Vec3 a = mesh.points[mesh.indices[i]];
        area += Length(Cross(mesh.points[mesh.indices[i + 1]] - a, mesh.points[mesh.indices[i + 2]] - a)) / 2;
    }
    return area;
}

// Code that dents bodies keeps their triangles in lists of 16 bits, and needs points everywhere.
TEST_F(MakersTest, BodiesCanBeDented) {
    for (const std::string& name : All("Body/truck_", ".truck")) {
        const std::string path = name.substr(0, name.rfind('.'));
        MadeFiles made = Make(name);
        const MeshData shell = ReadMesh(made.at(path + "/Shell.mesh"));
        EXPECT_LE(shell.indices.size() / 3, 10'900u) << name;
        const float density = float(shell.points.size()) / AreaOf(shell);
        EXPECT_GT(density, 100) << name;
        EXPECT_LT(density, 400) << name;
        EXPECT_EQ(shell.uv.size(), shell.points.size());
        EXPECT_LE(ReadMesh(made.at(path + "/Hull.mesh")).points.size(), 64u) << name;
    }
}

TEST_F(MakersTest, EqualRecipesGiveEqualBytes) {
    for (const char* name : {"Assets/Scenes/Levels/Props/car_hatch.truck", "Chassis/chassis_Gravelmaw.chassis",
                             "Ground/gravel.picture", "Assets/Scenes/Levels/level_01.level"})
        EXPECT_EQ(Make(name), Make(name)) << name;
}

TEST_F(MakersTest, SaysWhichLineIsWrong) {
    struct Case {
        const char *name, *text;
        int line;
    };
    constexpr Case kCases[] = {
        {"a.truck", "truck\n  coat #ff0000", 1},
        {"a.truck", "truck\n  block\n    side 0,0 1,0 1,1\n  coat red", 4},
        {"a.truck", "truck\n  block\n    side 0,0 1,0 1,1\n  wings 3", 4},
        {"a.chassis", "chassis\n  wings 3", 2},
        {"a.level", "level\n  theme field", 1},
        {"a.level", "level\n  theme field\n  lane u 5 5\n  lake 0,0", 4},
        {"a.picture", "picture 0,4", 1},
        {"a.picture", "picture 8,8\n  path \"M3 x\" #ffffff", 2},
    };
    for (const Case& c : kCases) try {
            Assets::Make(c.name, c.text);
            ADD_FAILURE() << c.text;
        } catch (const FileError& error) {
            EXPECT_EQ(error.line, c.line) << error.what();
        }
}

}  // namespace
}  // namespace game::make
