#pragma once

#include <functional>
#include <string>
#include <vector>

#include "game/screens/settings/sprite/button_menu.h"

namespace game {

class CameraRotate;

// Stops the game for a photo: the other menus go, and the camera "Auto Rotate" circles the truck.
class UIScreenshot final : public ButtonMenu {
public:
    static void Create(std::function<void()> onDone, CameraRotate&, const std::vector<const Menu*>& ignore = {});
    static void Close();  // does nothing if the menu isn't open

    void OnAwake() override;
    static void Describe(engine::Type<UIScreenshot>&);

private:
    void OnEscapeKey() override;

    std::function<void()> onDone_;
    engine::Ref<CameraRotate> camRotate_;
    std::string previousCamera_;
};

}  // namespace game
