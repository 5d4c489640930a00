#pragma once

#include <optional>

#include "engine/core/task.h"
#include "engine/scene/animation.h"

// A screen that stands still shall not pay for its animator.
namespace game {

class AnimatorDisableForPerformance {
public:
    explicit AnimatorDisableForPerformance(engine::Ref<engine::Animator>);
    AnimatorDisableForPerformance(const AnimatorDisableForPerformance&) = delete;

    void DisableDelayed(float seconds);  // of game time. A switch-off that is on its way is only ever put off

private:
    engine::Ref<engine::Animator> animator_;
    double due_ = 0;
    engine::Task<> countdown_;
};

// Switches the animator of an object off three seconds from now, if it has one.
class AnimatorInterceptor {
public:
    explicit AnimatorInterceptor(engine::Ref<engine::SceneObject>);

    bool HasAnimator() const { return Animator(); }
    void SetUnscaled(bool);  // it goes on while game time stands still

private:
    engine::Animator* Animator() const;

    engine::Ref<engine::SceneObject> gameObject_;
    std::optional<AnimatorDisableForPerformance> switchOff_;
};

}  // namespace game
