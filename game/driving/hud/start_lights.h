#pragma once

#include <functional>
#include <vector>

#include "engine/core/maths.h"
#include "game/framework/ui/menu.h"

namespace engine::ui::sprite {
class Part;
class Picture;
class Placement;
}  // namespace engine::ui::sprite

namespace game {

// The lights that start a run: ready, set, go. They wait beyond the left edge of the screen until they are shown.
//     lights.AddLightChangedDelegate([this](UILightSimple::Lights now) { if (now == UILightSimple::Lights::Go) Drive(); });
//     lights.Show(0.5f, 1);  // green comes four seconds later
class UILightSimple final : public Menu {
public:
    enum class Lights { Ready = 0, Set = 1, Go = 2, None = 3 };
    using OnLightChanged = std::function<void(Lights)>;
    using Lamps = std::vector<engine::Ref<engine::ui::sprite::Part>>;  // the lamps for Ready, Set and Go
    static constexpr float kStayGreen = 0.5f;                          // seconds until a run hides them

    // Set by the template.
    engine::Ref<engine::ui::sprite::Picture> background;
    Lamps leftLights, rightLights;  // shown while the lights are on

    void AddLightChangedDelegate(OnLightChanged);  // replaces the last listener
    // shows them at once. Their sequence begins after `delay` plus `duration` seconds
    void Show(float delay, float duration);
    void Hide(float delay, float duration);  // hides them after `delay` seconds. `duration` has no effect
    void Set(Lights);                        // tells the handler; lights no lamp
    void Reset();                            // hides them and forgets the handler
    void Stop();                             // hides them at once, wherever the sequence is
    void PlaceOverLeftButtons();

    void OnAwake() override;
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<UILightSimple>&);

private:
    void Park();
    void PutOut();
    void Next(Lights);
    engine::Task<void> BeginAfter(float seconds);
    engine::Task<void> HideAfter(float seconds);

    engine::Ref<engine::ui::sprite::Placement> placement_;
    engine::Vec3 showPosition_, hidePosition_;  // offsets of the placement, so that they hold for every screen
    OnLightChanged onLightChanged_;
    Lights lights_ = Lights::None;
    double lightChange_ = 0;  // game time
    bool lightStarted_ = false;
};

}  // namespace game
