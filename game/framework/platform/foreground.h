#pragma once

#include "engine/core/task.h"

// The game is in front: it has the focus, and the machine is awake. Pictures are only taken then, and a long wait for an
// answer begins anew whenever it comes back, since the line may be dead.
namespace game::GpuForegroundGate {

bool IsForeground();
int ResumeCount();                   // how often the game has come back to the foreground
engine::Cancel ForegroundResumed();  // fires when it comes back next
engine::Task<> WaitForForegroundAsync(engine::Cancel = {});

}  // namespace game::GpuForegroundGate
