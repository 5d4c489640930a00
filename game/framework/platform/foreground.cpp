#include "game/framework/platform/foreground.h"

#include "engine/core/lifecycle.h"

using namespace engine;

namespace game::GpuForegroundGate {
namespace {

bool paused = false, focused = true;
int resumeCount = 0;

CancelSource& Current() {
    static CancelSource source;
    return source;
}

// Both states may change in any order: only the change that completes the return to the foreground is reported.
void Change(bool& state, bool now) {
    const bool before = IsForeground();
    state = now;
    if (before || !IsForeground()) return;
    CancelSource old = std::exchange(Current(), CancelSource());  // replaced first, so that listeners see the new one
    resumeCount++;
    old.Request();
}

Subscription onPause, onFocus;
const StartupHook install{Startup::BeforeFirstScene, [] {
                              paused = false, focused = true;
                              onPause = Lifecycle::Paused.Add([](bool now) { Change(paused, now); });
                              onFocus = Lifecycle::Focused.Add([](bool now) { Change(focused, now); });
                          }};

}  // namespace

bool IsForeground() { return focused && !paused; }
int ResumeCount() { return resumeCount; }
Cancel ForegroundResumed() { return Current().Token(); }
Task<> WaitForForegroundAsync(Cancel cancel) { return Until(&IsForeground, std::move(cancel)); }

}  // namespace game::GpuForegroundGate
