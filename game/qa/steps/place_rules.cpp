// What holds wherever the player comes: nothing is left of where they were before, and all is as it belongs there.
#include <algorithm>
#include <string_view>
#include <vector>

#include "engine/render/light.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "engine/ui/canvas/controls.h"
#include "game/data/store/database.h"
#include "game/data/store/trucks.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/failures/mechanical_failures.h"
#include "game/driving/hud/championship_screen.h"
#include "game/driving/hud/drag/result_screens.h"
#include "game/driving/hud/end_screen.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/modes/menus/showroom.h"
#include "game/qa/steps/lasting_rule.h"
#include "game/screens/menus/main_menu.h"
#include "game/screens/menus/mode_toggle_config.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/jukebox.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {
namespace {

// ---- Nothing is left of the mode before

// Looks at what the modes make of sprites, such as displays and results.
bool ScreensRemain() {
    static const GameModeBase* seenIn = nullptr;
    static std::vector<Ref<Menu>> seen, left;
    const GameModeBase* const mode = ModeNow();
    if (!mode) return false;
    std::vector<Ref<Menu>> now;
    for (Menu* menu : Find::All<Menu>())
        if (menu->Visibility()) now.emplace_back(menu);
    if (std::exchange(seenIn, mode) != mode) left = seen;
    seen = std::move(now);
    return std::ranges::any_of(left, [](const Ref<Menu>& menu) { return menu && std::ranges::count(seen, menu) > 0; });
}

bool NobodyDrivesHere() {
    return ModeNow() && (GameModeMachine::IsIn("GameModeMainMenu") || GameModeMachine::IsIn("GameModeGarage") ||
                         GameModeMachine::IsIn("GameModeLiveryDesigner"));
}

// Else Escape would open the pause menu of a race in the garage.
bool RaceCanBePaused() { return NobodyDrivesHere() && UIPause::IsPausable(); }

// ---- Who drives sees no results, and hears their engine

template <class Screen> bool IsShown() {
    return std::ranges::any_of(Find::All<Screen>(), [](const Screen* screen) { return screen->Visibility(); });
}
bool ResultsCoverRace() {
    return ModeNow() && IsDriving() &&
           (IsShown<UIEndDragRace>() || IsShown<UIEndDragQualify>() || IsShown<UIEndDragRound>() || IsShown<UIEndScreen>());
}

// In overtime, the music grows until it is as loud as in menus.
bool MusicIsWrong() {
    const Jukebox* const music = ModeNow() ? Jukebox::Instance() : nullptr;
    if (!music) return false;
    if (NobodyDrivesHere()) return music->volume != 100;
    const std::string_view mode = ModeNow()->typeName;
    const bool isCareer =
        mode == "GameModeFreestyle" || mode == "GameModePractice" || mode == "GameModeDrag" || mode == "GameModeSideBySide";
    return isCareer && IsDriving() && music->volume == 100 && !OwnTruck()->trickController->isOvertime;
}

// ---- The showroom is as the player knows it

bool MenuIsOpen() {  // and shows the hall with a truck on the stage
    using enum GameModeMainMenuState;
    const auto state = GameModeMainMenu::state;
    return GameModeMachine::IsIn("GameModeMainMenu") && GameModeMainMenu::instance && GameModeMainMenu::instance->IsOpen() &&
           Database::profile && (state == Truck || state == Play || state == Championship || state == Info);
}

bool LevelRemains() {
    return MenuIsOpen() && std::ranges::any_of(Scenes::All(), [](const Scene& scene) { return scene.Name() != "Game"; });
}

bool ShowroomIsDark() {
    if (!MenuIsOpen()) return false;
    const auto lights = Find::All<Light>(Inactive::Include);
    return std::ranges::any_of(lights, [](const Light* light) {
        const SceneObject& lamp = light->GetObject();
        return lamp.Tag() == "MainmenuLight" && !(light->Enabled() && lamp.ActiveInHierarchy());
    });
}

bool ShowroomIsSeenFromElsewhere() {
    const CameraBase* const camera = MenuIsOpen() ? Generator::Cameras::CurrentCamera() : nullptr;
    return MenuIsOpen() && (!camera || camera->displayName != "ui_truck_camera");
}

bool StageIsWrong() {
    const Showroom* const hall = MenuIsOpen() ? Find::First<Showroom>() : nullptr;
    const TruckRoot* const truck = hall ? hall->Shown() : nullptr;
    return hall && !(truck && truck->truckInfo == &GameModeMainMenu::instance->GetSelectedTruck());
}

bool RopesAreWrong() {
    return MenuIsOpen() && std::ranges::any_of(Generator::Trucks::Spawned(), [](const Ref<TruckRoot>& truck) {
               const Transform* const rope =
                   truck && truck->truckInfo ? truck->GetTransform().Find("PurchaseRope") : nullptr;
               const bool isRoped = rope && rope->GetObject().ActiveInHierarchy() && !rope->Children().empty();
               return rope && isRoped == Database::IsTruckUnlocked(truck->truckInfo->oid);
           });
}

// ---- What the player has chosen for an event holds

bool SwitchIsWrong() {
    const auto* const next = ModeNow() ? Find::First<UIChampionshipProgress>() : nullptr;
    return next && next->ladder->ActiveInHierarchy() &&
           next->mechanicalFailures->On() != MechanicalFailures::Enabled(MechanicalFailureScope::Championship);
}

bool PracticeLosesWheels() {
    if (!GameModeMachine::IsIn("GameModePractice") || !MainMenu::ToggleEnabled(ModeToggleConfig::kNoWheelDamage))
        return false;
    const TruckRoot* const truck = Generator::Trucks::playerTruck.Get();
    return truck && truck->isInit && truck->damageController->wheelDamageEnabled;
}

const LastingRule rules[] = {
    {&SwitchIsWrong, "The switch for mechanical failures doesn't show what the player has chosen"},
    {&PracticeLosesWheels, "Wheels can come off in practice, though the player has chosen otherwise"},
    {&ScreensRemain, "The player has left, but a screen or display has stayed"},
    {&LevelRemains, "The player is in the main menu, but the level or hall where they were is still there"},
    {&RaceCanBePaused, "The player has left the race, but its pause menu still answers to Escape"},
    {&ResultsCoverRace, "The player drives, but results lie over the race"},
    {&MusicIsWrong, "The music is soft in a menu, or as loud as there while the player drives"},
    {&ShowroomIsDark, "The main menu's lights are off"},
    {&ShowroomIsSeenFromElsewhere, "The main menu shows its truck by another camera"},
    {&StageIsWrong, "The main menu shows another truck than the one that the player has chosen"},
    {&RopesAreWrong, "In the main menu, a truck for sale has no rope before it, or one of the player's own has"},
};

}  // namespace
}  // namespace game
