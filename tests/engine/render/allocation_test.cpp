#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <new>

#include "tests/engine/render/arena.h"
#include "tests/engine/render/stage.h"

#if !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer)  // they count for themselves

static std::atomic<int> allocations = 0;

void* operator new(std::size_t size) {
    allocations++;
    if (void* memory = std::malloc(size ? size : 1)) return memory;
    throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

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
