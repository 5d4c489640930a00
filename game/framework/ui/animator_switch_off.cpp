#include "game/framework/ui/animator_switch_off.h"

#include "engine/scene/scene_object.h"
#include "game/framework/scene/check_argument.h"

using namespace engine;

namespace game {

static Task<> DisableAt(Ref<Animator> animator, const double* due) {
    while (!Time::Reached(*due)) co_await NextFrame();
    if (animator) animator->SetEnabled(false);
}

AnimatorDisableForPerformance::AnimatorDisableForPerformance(Ref<Animator> animator) : animator_(animator) {
    CheckArgument(animator, "animator", nullptr);
}
void AnimatorDisableForPerformance::DisableDelayed(float seconds) {
    if (seconds <= 0) return;
    due_ = std::max(due_, Time::Now() + double(seconds));
    if (countdown_.Done()) countdown_ = DisableAt(animator_, &due_);
}

AnimatorInterceptor::AnimatorInterceptor(Ref<SceneObject> gameObject) : gameObject_(gameObject) {
    constexpr float kSeconds = 3;
    if (gameObject.IsNull()) throw NullArgument("gameObject");
    if (!gameObject) throw ArgumentError("The object has been destroyed.", "gameObject");
    if (HasAnimator() && Animator()->Enabled()) switchOff_.emplace(Animator()).DisableDelayed(kSeconds);
}
Animator* AnimatorInterceptor::Animator() const { return gameObject_ ? gameObject_->Get<engine::Animator>() : nullptr; }
void AnimatorInterceptor::SetUnscaled(bool unscaled) {
    if (HasAnimator()) Animator()->unscaled = unscaled;
}

}  // namespace game
