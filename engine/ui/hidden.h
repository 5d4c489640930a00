#pragma once

namespace engine::ui {

class Surface;

// For pictures without the interface. What lies on the screen is not drawn then, but still listens to keys.
bool ScreenIsHidden();
void HideScreen(bool);
void NeverHide(const Surface&);  // HideScreen doesn't hide this surface

}  // namespace engine::ui
