#include "game/screens/settings/sprite/screenshot.h"

#include "engine/types/type.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

using Generator::Cameras;
using Generator::Trucks;

static std::string DriversCamera() {
    if (Trucks::PlayerTruck)
        for (const std::string& name : Trucks::PlayerTruck->CameraAngles())
            if (Cameras::Find(name) == Cameras::CurrentCamera()) return name;
    return {};
}

void UIScreenshot::Create(std::function<void()> onDone, CameraRotate& orbit, const std::vector<const Menu*>& ignore) {
    Close();
    ToggleOff(ignore);
    GameModeMachine::Pause(true, false);
    UIScreenshot& menu = Shown<UIScreenshot>("ui_screenshot");
    menu.onDone = std::move(onDone);
    menu.previousCamera = DriversCamera();
    menu.camRotate = &orbit;
    orbit.lookAtOffset = {0, -1, 0};
    Cameras::EnableCamera("Auto Rotate");
    orbit.Reset();
}

void UIScreenshot::Close() {
    auto* const menu = Find::First<UIScreenshot>();
    if (!menu || !menu->Visibility()) return;
    if (menu->camRotate) menu->camRotate->lookAtOffset = {}, menu->camRotate->Reset();
    GameModeMachine::Pause(false);
    ToggleOn();
    Cameras::EnableCamera(menu->previousCamera);
    menu->SetVisibility(false);
}

void UIScreenshot::OnAwake() {
    ButtonMenu::OnAwake();
    OnTap("back", [this] { OnEscapeKey(); });
    OnTap("camera", [] {
        if (Trucks::PlayerTruck) Trucks::PlayerTruck->NextCameraScreenshot();
    });
}

void UIScreenshot::OnEscapeKey() {
    if (Trucks::PlayerTruck) Trucks::PlayerTruck->ChangePreferredCamera();
    if (const auto done = std::exchange(onDone, nullptr)) done();
    Close();
}

void UIScreenshot::Describe(Type<UIScreenshot>& t) { t.Name("UIScreenshot").Base<ButtonMenu>(); }

}  // namespace game
