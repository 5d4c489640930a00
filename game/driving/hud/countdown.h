#pragma once

#include <functional>

#include "engine/ui/sprite/placement.h"
#include "game/framework/ui/menu.h"

namespace game {

// Counts whole seconds down to 0 on the screen, calls back, and is gone.
class UICountDown final : public Menu {
public:
    using Across = engine::ui::sprite::Across;
    using Down = engine::ui::sprite::Down;

    static void Create(float TimeCount, Across, std::function<void()> OnComplete = {}, Down = Down::Centre,
                       bool showImmediate = true);

    // These act on the newest countdown. If there is none, they do nothing.
    static void ChangeVisibility(bool);
    static void CancelTimer();  // the countdown runs out in the next frame, and calls back
    static void DestroyTimer();

    float GetTimeLeft() const;

    void OnUpdate() override;
    static void Describe(engine::Type<UICountDown>&);

private:
    static inline engine::Ref<UICountDown> instance_;

    float timeCount_ = 0;  // seconds
    double startTime_ = 0;
    std::function<void()> onComplete_;
    engine::Ref<engine::ui::sprite::Label> spa_;
};

}  // namespace game
