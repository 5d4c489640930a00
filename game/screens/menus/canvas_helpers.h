#pragma once

#include <string>
#include <vector>

#include "engine/core/task.h"
#include "engine/scene/wired_event.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/layout.h"

// Small components that keep things on a canvas fitting their content and the screen.
namespace game {

namespace canvas = engine::ui::canvas;

// A label that keeps an image behind itself, a little larger than it is.
class TMP_BackgroundText final : public canvas::Label {
public:
    engine::Ref<canvas::Image> backgroundImage;
    float horizontalPadding = 0, verticalPadding = 0;
    bool square = false;

    bool BackgroundVisible() const { return backgroundVisible_; }
    void SetBackgroundVisible(bool);

    void OnEnable() override;
    void OnDisable() override;
    static void Describe(engine::Type<TMP_BackgroundText>&);

private:
    void ResizeBackground();

    bool backgroundVisible_ = true;
    engine::Subscription resized_;
};

// Stays as large as another rectangle.
class RectTransformCopySize final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<canvas::RectTransform>;

    engine::Ref<canvas::RectTransform> target;
    std::vector<engine::Ref<canvas::RectTransform>> forceRebuild;  // these are laid out at once after a change
    engine::WiredEvent<> onChanged;
    bool invokeFirstFrame = false;

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<RectTransformCopySize>&);

private:
    engine::Task<> AnnounceSoon();
};

// Makes the letters of its object's label smaller as the text grows beyond a length: twice as long, half as large.
class TextLimiter final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<canvas::Label>;

    int characterLimit = 0;

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<TextLimiter>&);

private:
    engine::Ref<canvas::Label> targetText_;
    std::string lastText_;
    float fullSize_ = 0;
};

// A button that shows on its object's image whether it is on. Whoever hears the click sees the new state.
class ButtonOnOff final : public canvas::Button {
public:
    engine::Ref<engine::Sprite> onSprite, offSprite;

    bool On() const { return isOn_; }
    void SetButtonState(bool on);

    void OnPointerClick(canvas::PointerEvent&) override;
    static void Describe(engine::Type<ButtonOnOff>&);

private:
    bool isOn_ = false;
};

}  // namespace game
