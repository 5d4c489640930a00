#include "content/make/parts/parts.h"

#include <gtest/gtest.h>

#include "engine/types/record.h"

namespace game::make {
namespace {

engine::MeshData Built(const char* lines) {
    engine::Types::Start();
    Builder builder;
    BuildParts(engine::ParseNodes(lines, "test"), builder);
    return std::move(builder).Finish().mesh;
}

// Six times the volume. It is positive only if the surface is closed and faces outwards.
float Volume(const engine::MeshData& mesh) {
    float sum = 0;
    for (std::size_t i = 0; i < mesh.indices.size(); i += 3) {
        const Vec3 a = mesh.points[mesh.indices[i]], b = mesh.points[mesh.indices[i + 1]],
                   c = mesh.points[mesh.indices[i + 2]];
        sum += Dot(a, Cross(b, c));
    }
    return sum / 6;
}

TEST(Parts, SolidsAreClosedAndLookOutwards) {
    struct Case {
        const char* lines;
        float volume;  // slightly less than the volume of the perfectly round shape
    };
    constexpr Case kCases[] = {
        {"box 0,0,0 1,2,3", 48},
        {"box 5,0,0 1,1,1 bevel=0.1", 7.8f},
        {"ball 0,1,0 1,1,1 sides=40", 4.1f},
        {"tube 0,0,0 0,4,0 radius=0.5 sides=40", 3.13f},
        {"tube 0,0,0 0,4,0 4,4,0 radius=0.5 bend=1 sides=40", 5.9f},
        {"tube 0,0,0 0,3,0 radius=1 sides=40 taper=0", 3.2f},
        {"tube 0,0,0 0,0.2,0 radius=0.05 sides=40 open=1", 0.0014f},  // less the funnel at its end
        {"turn 0,0 0,1 2,1 2,0 sides=40 to=1,1,0", 6.26f},
        {"plate 0,0 2,0 2,2 1,0.5 0,2 thick=0.5", 1.25f},
        {"plate 0,2 1,0.5 2,2 2,0 0,0 thick=0.5", 1.25f},
        {"mirror\n  box 2,0,0 0.5,0.5,0.5", 2},
        {"row 3 step=2,0,0\n  at 0,1,0 turn=30,20,10 size=2,1,1\n    box 0,0,0 0.5,0.5,0.5", 6},
        {"ring 4 axis=0,1,0\n  box 3,0,0 0.5,0.5,0.5", 4},
    };
    for (const Case& c : kCases) EXPECT_NEAR(Volume(Built(c.lines)), c.volume, 0.06f * c.volume) << c.lines;
}

TEST(Parts, NormalsLookTheWayOfTheirTriangles) {
    for (const char* lines : {"tyre", "rim", "coil 0,0,0 0,1,0", "box 0,0,0 1,1,1 bevel=0.2"}) {
        const engine::MeshData mesh = Built(lines);
        for (std::size_t i = 0; i < mesh.indices.size(); i += 3) {
            const uint32_t* t = &mesh.indices[i];
            const Vec3 face = Cross(mesh.points[t[1]] - mesh.points[t[0]], mesh.points[t[2]] - mesh.points[t[0]]);
            ASSERT_GT(Dot(face, mesh.normals[t[0]] + mesh.normals[t[1]] + mesh.normals[t[2]]), 0)
                << lines << ", triangle " << i / 3;
        }
    }
}

TEST(Parts, SaysWhichLineIsWrong) {
    for (const char* lines : {"box 0,0,0", "box 0,0,0 1,x,1", "brick 1", "paint blue", "tube 0,0,0"})
        EXPECT_THROW(Built(lines), engine::FileError) << lines;
}

}  // namespace
}  // namespace game::make
