#include "game/framework/core/waits.h"

#include "engine/core/error.h"

using namespace engine;

namespace game {

Task<> WaitForAnimator(Ref<Animator> animator, Cancel cancel) {
    constexpr float kAsGoodAsOver = 0.98f;
    if (animator.IsNull()) throw NullArgument("animator");
    while (animator && animator->Enabled() && animator->Share() < kAsGoodAsOver) co_await NextFrame(cancel);
}

}  // namespace game
