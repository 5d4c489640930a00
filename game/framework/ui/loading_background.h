#pragma once

#include "engine/scene/behaviour.h"

namespace engine {
class Sprite;
}
namespace engine::ui::canvas {
class AspectFitter;
class Canvas;
class Image;
}  // namespace engine::ui::canvas

namespace game {

// Covers the screen while the game switches to another mode. It is drawn right below the spinner with the same order.
class LoadingBackground final : public engine::Behaviour {
public:
    static void Show(engine::Sprite* foreground = nullptr, int spinnerSortingOrder = 1000);
    static void Hide();
    static bool IsShowing();

    void OnDestroy() override;
    static void Describe(engine::Type<LoadingBackground>&);

private:
    using Image = engine::ui::canvas::Image;

    static LoadingBackground& GetOrCreate();
    void Build();
    Image& AddImage(const char* name);
    void RollBackdrop();
    void SetBackdrop(engine::Sprite*);

    engine::Ref<engine::ui::canvas::Canvas> canvas_;
    engine::Ref<Image> backdrop_, scrim_, foreground_;
    engine::Ref<engine::ui::canvas::AspectFitter> backdropFitter_;
    bool shown_ = false;
};

}  // namespace game
