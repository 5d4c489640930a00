#pragma once

#include "engine/core/task.h"
#include "engine/scene/animation.h"

namespace game {

// Spreads a long loop over several frames:
//     TimeYielder yielder(0.005);
//     for (Prop& prop : props) {
//         Place(prop);
//         co_await yielder.YieldOptional();
//     }
class TimeYielder {
public:
    // Seconds that it may work before it waits for the next frame
    explicit TimeYielder(double seconds) : threshold_(seconds) {}

    bool WantsToYield() const { return engine::Time::Real() - begun_ > threshold_; }

    // Waits a frame when the time is used up, and gives whether it did.
    auto YieldOptional(engine::Stage timing = engine::Stage::Update) { return Pause(*this, timing, WantsToYield()); }

private:
    class Pause : public engine::detail::AwaitTime {
    public:
        Pause(TimeYielder& yielder, engine::Stage timing, bool wanted)
            : AwaitTime(engine::At(timing)), yielder_(yielder), wanted_(wanted) {}

        bool await_ready() const { return !wanted_; }
        bool await_resume() const {
            if (wanted_) yielder_.begun_ = engine::Time::Real();
            return wanted_;
        }

    private:
        TimeYielder& yielder_;
        bool wanted_;
    };

    double threshold_, begun_ = engine::Time::Real();
};

// Waits until the animator's current state is as good as over, or the animator is disabled or gone.
engine::Task<> WaitForAnimator(engine::Ref<engine::Animator>, engine::Cancel = {});

}  // namespace game
