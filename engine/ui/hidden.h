#pragma once

namespace engine::ui {

// For pictures without the interface. What lies on the screen is not drawn then, but still listens to keys.
bool ScreenIsHidden();
void HideScreen(bool);

}  // namespace engine::ui
