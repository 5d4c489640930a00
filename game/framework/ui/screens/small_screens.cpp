#include "game/framework/ui/screens/small_screens.h"

#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/scrolling.h"

using namespace engine;

namespace game {

void FullscreenSpinnerMenu::SetBackgroundOpacity(float alpha) {
    if (UI().backgroundImage) UI().backgroundImage->colour.a = Clamp01(alpha);
}
void FullscreenSpinnerMenu::SetMessage(std::string_view message) {
    if (UI().messageText) UI().messageText->text = message;
}

void NotificationDropdownUI::Describe(Type<NotificationDropdownUI>& t) {
    t.Name("VYRFramework.NotificationDropdownUI").Base<UI>();
    t.Field("messageText", &NotificationDropdownUI::messageText);
    t.Field("progressIndicator", &NotificationDropdownUI::progressIndicator);
    t.Field("messageCanvasGroup", &NotificationDropdownUI::messageCanvasGroup);
}
void AlphaInfoMenuUI::Describe(Type<AlphaInfoMenuUI>& t) {
    t.Name("VYRFramework.AlphaInfoMenuUI").Base<UI>();
    t.Field("title", &AlphaInfoMenuUI::title);
    t.Field("message", &AlphaInfoMenuUI::message);
    t.Field("accept", &AlphaInfoMenuUI::accept);
    t.Field("scrollArea", &AlphaInfoMenuUI::scrollArea);
}
void SpinnerMenuUI::Describe(Type<SpinnerMenuUI>& t) {
    t.Name("VYRFramework.SpinnerMenuUI").Base<UI>();
    t.Field("spinner", &SpinnerMenuUI::spinner);
}
void FullscreenSpinnerUI::Describe(Type<FullscreenSpinnerUI>& t) {
    t.Name("VYRFramework.FullscreenSpinnerUI").Base<SpinnerMenuUI>();
    t.Field("background", &FullscreenSpinnerUI::background);
    t.Field("backgroundImage", &FullscreenSpinnerUI::backgroundImage);
    t.Field("numberText", &FullscreenSpinnerUI::numberText);
    t.Field("messageText", &FullscreenSpinnerUI::messageText);
}

}  // namespace game
