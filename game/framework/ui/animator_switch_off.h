#pragma once

#include <optional>

#include "engine/core/task.h"
#include "engine/scene/animation.h"

// Switches off the animator of a screen that doesn't move, since it costs time.
namespace game {

class AnimatorDisableForPerformance {
public:
    explicit AnimatorDisableForPerformance(engine::Ref<engine::Animator>);
    AnimatorDisableForPerformance(const AnimatorDisableForPerformance&) = delete;

    void DisableDelayed(float seconds);  // `seconds`: game time. If it is waiting already, this can only make it wait longer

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
    void SetUnscaled(bool);  // true: the animation goes on while game time stands still

private:
    engine::Animator* Animator() const;

    engine::Ref<engine::SceneObject> gameObject_;
    std::optional<AnimatorDisableForPerformance> switchOff_;
};

}  // namespace game
