#pragma once

#include "engine/core/task.h"

namespace game {

// Tells players outside the inbox that the team has written to them. It looks often while there is a talk, and seldom
// otherwise. Main thread.
namespace SnagwirePoller {

engine::Task<> Run();  // runs until the task is dropped

void NotifyBannerOpened();
void NotifyBannerDismissed();  // says nothing more of what was written until then

}  // namespace SnagwirePoller
}  // namespace game
