#pragma once

#include "engine/core/event.h"

// The editor either edits, with game time standing still, or plays the level. Without a running editor nothing switches.
namespace game::RuntimeEditorPlayMode {

bool IsPlayModeActive();

// Seconds of this frame for what shall move while one edits, too: game time stands still then.
float ShownDelta();

// These return whether the state has changed.
bool EnterPlayMode();
bool ExitPlayMode();
bool TogglePlayMode();

void RestartPlayMode();  // has the level put back while time stands still, then lets time run
void NotifyWantsToResetPlayModeChanges();
void ReleaseTimePauseKeepEditing();

inline constinit engine::Event<bool> OnStateChanged;             // true: playing. Game time runs during the call
inline constinit engine::Event<> OnWantsToResetPlayModeChanges;  // asks everybody to put back what a run has changed

}  // namespace game::RuntimeEditorPlayMode
