#include <gtest/gtest.h>

#include "tests/allocations.h"
#include "tests/engine/render/arena.h"
#include "tests/engine/render/stage.h"

#ifdef COUNTS_ALLOCATIONS

namespace engine {
namespace {

TEST(Drawing, TakesNoMemoryWhileNothingChanges) {
    Stage3D stage;
    Camera& camera = BuildGarden();
    for (int i = 0; i < 5; i++) Loop::Step(1 / 60.);
    const int before = allocations;
    for (int i = 0; i < 20; i++) {
        camera.GetTransform().SetPosition(camera.GetTransform().Position() + Vec3{0.01f, 0, 0});
        Loop::Step(1 / 60.);
    }
    EXPECT_EQ(allocations - before, 0);
}

}  // namespace
}  // namespace engine

#endif
