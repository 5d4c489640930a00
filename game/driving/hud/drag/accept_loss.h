#pragma once

#include <functional>

#include "engine/core/cancel.h"
#include "engine/core/object.h"

namespace game {

class PopupDialog;

// Asks a driver who lost a race, and could still drive it again, whether that is the end of their event. The back key, which
// also pauses a race and repairs a truck, chooses neither. The question goes with `screen`.
engine::Ref<PopupDialog> AskToAcceptLoss(const engine::Cancel& screen, std::function<void()> accepts,
                                         std::function<void()> triesAgain);

}  // namespace game
