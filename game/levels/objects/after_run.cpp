#include "game/levels/objects/after_run.h"

#include "engine/core/wait.h"
#include "game/editor/play_mode.h"

using namespace engine;
using namespace game;

namespace game {

void AfterEachRun::Do(std::function<void()> putBack) {
    ended_ = RuntimeEditorPlayMode::OnStateChanged.Add([putBack](bool playing) {
        if (!playing) putBack();
    });
    restarted_ =
        RuntimeEditorPlayMode::OnWantsToResetPlayModeChanges.Add([this, putBack] { waiting_ = AfterStep(putBack); });
}

Task<> AfterEachRun::AfterStep(std::function<void()> putBack) {
    co_await NextPhysicsStep();
    putBack();
}

}  // namespace game
