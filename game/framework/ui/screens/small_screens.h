#pragma once

#include <string_view>

#include "game/framework/ui/screen_owner.h"
#include "game/framework/ui/widgets/gauges.h"

// Screens without code of their own: whoever opens them uses their parts.
namespace game {

class NotificationDropdownUI final : public UI {
public:
    engine::Ref<canvas::Label> messageText;
    engine::Ref<engine::SceneObject> progressIndicator;
    engine::Ref<canvas::CanvasGroup> messageCanvasGroup;

    static void Describe(engine::Type<NotificationDropdownUI>&);
};

class AlphaInfoMenuUI final : public UI {
public:
    engine::Ref<canvas::Label> title, message;
    engine::Ref<canvas::Button> accept;
    engine::Ref<canvas::ScrollView> scrollArea;

    static void Describe(engine::Type<AlphaInfoMenuUI>&);
};

class SpinnerMenuUI : public UI {
public:
    engine::Ref<UISpinner> spinner;

    static void Describe(engine::Type<SpinnerMenuUI>&);
};

class FullscreenSpinnerUI final : public SpinnerMenuUI {
public:
    engine::Ref<canvas::RectTransform> background;
    engine::Ref<canvas::Image> backgroundImage;
    engine::Ref<canvas::Label> numberText, messageText;

    static void Describe(engine::Type<FullscreenSpinnerUI>&);
};

template <std::derived_from<SpinnerMenuUI> T> using SpinnerMenu = ScreenMenu<T>;

// Covers the screen from SetActive(true) until it is destroyed.
class FullscreenSpinnerMenu final : public SpinnerMenu<FullscreenSpinnerUI> {
public:
    FullscreenSpinnerMenu() : ScreenMenu("UI/FullscreenSpinner") {}

    void SetBackgroundOpacity(float alpha);
    void SetMessage(std::string_view);
};

}  // namespace game
