#include "game/screens/settings/sprite/screenshot.h"

#include "engine/types/type.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/truck_cameras.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

using Generator::Cameras;
using Generator::Trucks;

static std::string DriversCamera() {
    if (Trucks::playerTruck)
        for (const std::string& name : Trucks::playerTruck->cameras->CameraAngles())
            if (Cameras::Find(name) == Cameras::CurrentCamera()) return name;
    return {};
}

void UIScreenshot::Create(std::function<void()> onDone, CameraRotate& orbit, const std::vector<const Menu*>& ignore) {
    Close();
    ToggleOff(ignore);
    GameModeMachine::Pause(true, false);
    UIScreenshot& menu = Shown<UIScreenshot>("ui_screenshot");
    menu.onDone_ = std::move(onDone);
    menu.previousCamera_ = DriversCamera();
    menu.camRotate_ = &orbit;
    orbit.lookAtOffset = {0, -1, 0};
    Cameras::EnableCamera("Auto Rotate");
    orbit.Reset();
}

void UIScreenshot::Close() {
    auto* const menu = Find::First<UIScreenshot>();
    if (!menu || !menu->Visibility()) return;
    if (menu->camRotate_) menu->camRotate_->lookAtOffset = {}, menu->camRotate_->Reset();
    GameModeMachine::Pause(false);
    ToggleOn();
    Cameras::EnableCamera(menu->previousCamera_);
    menu->SetVisibility(false);
}

void UIScreenshot::OnAwake() {
    ButtonMenu::OnAwake();
    OnTap("back", [this] { OnEscapeKey(); });
    OnTap("camera", [] {
        if (Trucks::playerTruck) Trucks::playerTruck->cameras->NextCameraScreenshot();
    });
}

void UIScreenshot::OnEscapeKey() {
    if (Trucks::playerTruck) Trucks::playerTruck->cameras->ChangePreferredCamera();
    if (const auto done = std::exchange(onDone_, nullptr)) done();
    Close();
}

void UIScreenshot::Describe(Type<UIScreenshot>& t) { t.Name("UIScreenshot").Base<ButtonMenu>(); }

}  // namespace game
