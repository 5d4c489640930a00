#include "engine/core/loop.h"

#include <array>
#include <map>

#include "engine/core/clock.h"
#include "engine/core/frame_work.h"
#include "engine/core/log.h"

namespace engine {
namespace {

// By stage, then by order. A map, because handlers may join while their stage runs.
std::array<std::map<int, Event<>>, int(Stage::End) + 1> joined;

void Run(Stage stage) {
    for (auto& [order, handlers] : joined[int(stage)]) {
        try {
            handlers.Raise();
        } catch (...) {
            Log::Exception(std::current_exception());
        }
    }
}

}  // namespace

Subscription Loop::Add(Stage stage, int order, std::function<void()> function) {
    return joined[int(stage)][order].Add(std::move(function));
}

void Loop::Step(double seconds) {
    detail::Clock::BeginFrame(seconds);
    Run(Stage::Begin);
    while (detail::Clock::BeginPhysicsStep()) Run(Stage::Physics);
    Run(Stage::Update);
    Run(Stage::Late);
    detail::DestroyRetired();
    Run(Stage::Layout);
    Run(Stage::BeforeRender);
    Run(Stage::Render);
    Run(Stage::End);
    detail::DestroyRetired();
    detail::FreeDestroyed();
}

void Loop::SetDeterministic(bool deterministic) { detail::Clock::SetStepped(deterministic); }

// Between what areas do before and after it.
static const bool postedWorkRuns = (Loop::Add(Stage::Begin, 0, &detail::RunPosted).Forget(), true);

}  // namespace engine
