#include <gtest/gtest.h>

#include "engine/core/loop.h"
#include "engine/core/task.h"
#include "tests/allocations.h"

#ifdef COUNTS_ALLOCATIONS

namespace engine {
namespace {

TEST(Allocation, NoneInAFrameThatMakesNothing) {
    Event<float> event;
    float sum = 0;
    const Subscription handler = event.Add([&](float value) { sum += value; });
    const Subscription update = Loop::Add(Stage::Update, 0, [&] { event.Raise(Time::Delta()); });
    const Task<> each = [] static -> Task<> {
        for (;;) co_await NextFrame();
    }();
    const Task<> physics = [] static -> Task<> {
        for (;;) co_await NextPhysicsStep();
    }();
    const CancelSource limit({}, 1000);
    const Task<> far = [](Cancel cancel) static -> Task<> { co_await GameSeconds(1000, cancel); }(limit.Token());
    Loop::Step(0.02);

    const int before = allocations;
    for (int i = 0; i < 1000; i++) Loop::Step(0.02);
    EXPECT_EQ(allocations, before);
    EXPECT_NEAR(sum, 1001 * 0.02f, 0.01f);
}

}  // namespace
}  // namespace engine

#endif
