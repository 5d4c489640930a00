#include <gtest/gtest.h>

#include "tests/engine/render/arena.h"
#include "tests/engine/render/solids.h"
#include "tests/engine/render/stage.h"

namespace engine {
namespace {

TEST(Render, ThingsStandWhereTheyBelong) {
    Stage3D stage;
    Material& material = Material::Create(stage.LoadShader("Standard"));
    Mesh& box = Mesh::Create("Box", solids::Box({0.5f, 0.5f, 0.5f}, {255, 255, 255}));
    stage.AddCamera({0, 0, -5}, {});
    stage.AddSun({0, 1, -1});
    stage.AddMesh(box, material, {2, 0, 0});
    const Image image = stage.Picture();
    stage.Save(image, "first");
}

TEST(Render, Arena) {
    Stage3D stage({1280, 720});
    BuildArena();
    stage.Save(stage.Picture(), "arena-low");
    Graphics::Limit({.samples = 2});
    stage.Save(stage.Picture(), "arena-high");
}

}  // namespace
}  // namespace engine
