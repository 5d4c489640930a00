#include "game/editor/play_mode.h"

#include <optional>
#include <utility>

#include "engine/core/lifecycle.h"
#include "engine/core/time.h"
#include "engine/ui/event_system.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/core/time_scale.h"

using namespace engine;

namespace game::RuntimeEditorPlayMode {
namespace {

bool _state = false;
Timescale::TimescaleSource& _pauseSource = *new Timescale::TimescaleSource;
Subscription opened, closed, unloading;

void PauseTime() { _pauseSource = Timescale::Set(0); }

bool SetState(bool playing) {
    if (std::exchange(_state, playing) == playing) return false;
    OnStateChanged.Raise(playing);
    return true;
}

// Stops letters from moving the focus, since they move cameras and trucks here. Otherwise W would go to a search field, and
// the next letters would be typed there.
std::optional<ui::NavigationPause> keepsKeys;

void FollowEditor() {
    _state = false;
    opened = RuntimeSceneEditor::onRuntimeEditorOpened.Add([] {
        keepsKeys.emplace();
        PauseTime();
    });
    closed = RuntimeSceneEditor::onRuntimeEditorClosed.Add([] {
        keepsKeys.reset();
        _pauseSource.Cancel();
        SetState(false);
    });
    unloading = Lifecycle::Unloading.Add([] { _pauseSource.Cancel(); });
}
const StartupHook hook{Startup::BeforeFirstScene, &FollowEditor};

}  // namespace

bool IsPlayModeActive() { return _state; }

float ShownDelta() { return RuntimeSceneEditor::IsRunning() && !_state ? Time::UnscaledDelta() : Time::Delta(); }

bool EnterPlayMode() {
    if (!RuntimeSceneEditor::IsRunning()) return false;
    _pauseSource.Cancel();
    return SetState(true);
}

bool ExitPlayMode() {
    if (!RuntimeSceneEditor::IsRunning() || !SetState(false)) return false;
    PauseTime();
    return true;
}

bool TogglePlayMode() { return _state ? ExitPlayMode() : EnterPlayMode(); }

void RestartPlayMode() {
    PauseTime();
    NotifyWantsToResetPlayModeChanges();
    _pauseSource.Cancel();
}

void NotifyWantsToResetPlayModeChanges() { OnWantsToResetPlayModeChanges.Raise(); }

void ReleaseTimePauseKeepEditing() {
    if (RuntimeSceneEditor::IsRunning()) _pauseSource.Cancel();
}

}  // namespace game::RuntimeEditorPlayMode
