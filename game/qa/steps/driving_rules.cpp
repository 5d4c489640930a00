// What holds wherever the player drives, and in the garage: what begins is seen, what ends is over, and what is shown is true.
#include <algorithm>
#include <utility>

#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "engine/ui/doc/element.h"
#include "engine/ui/sprite/kit_pointers.h"
#include "engine/ui/survey.h"
#include "game/data/store/database.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/cameras/camera_flight.h"
#include "game/editor/cameras/drone_camera.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/core/time_scale.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/taken_screen.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/modes/roam/freeroam_events.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/qa/steps/lasting_rule.h"
#include "game/screens/garage/garage_screen.h"
#include "game/screens/post_run/post_run_screen.h"
#include "game/screens/rooms/room_screen.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/pause_menu.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {
namespace {

// ---- What begins is seen

// A popup may stay: the game says something by it, and the player hasn't read it yet.
bool StartIsCovered() {
    static bool drove = false;
    static Ref<UXMLDialog> before;
    const InputiPhone* const driver = Driver();
    const bool drives = driver && driver->allowInput;
    UXMLDialog* const top = UXMLDialog::TopModal();
    if (!std::exchange(drove, drives) && drives) before = dynamic_cast<PopupDialog*>(top) ? nullptr : top;
    return drives && top && top == before.Get();
}

bool CountdownIsCovered() {
    using Room = MultiplayerRoomManager;
    if (!Room::current || !Room::current->Network() || Room::current->CountdownState() != Room::CountdownPhase::Ongoing)
        return false;
    return !ScreenIsFree() || std::ranges::any_of(Find::All<MultiplayerRoomScreen>(), [](const auto* screen) {
        return screen->IsWired() && !screen->Root()->Find("settings")->Has("hidden");
    });
}

// ---- Who opens a menu

// Boards that come up by themselves are drawn above the pause menu.
bool PauseMenuIsCovered() {
    const auto isCovered = [](const ui::sprite::Button* button) {
        const auto place = ui::sprite::KitPointers::OnScreen(*button);
        return place && ui::TopmostAt(*place).element;
    };
    const UIPause* const menu = Find::First<UIPause>();
    return menu && UIPause::Visible() && !UXMLDialog::TopModal() && !TakenScreen::byLogin &&
           std::ranges::any_of(menu->GetAll<ui::sprite::Button>(Where::Below), isCovered);
}

// While others play on, a menu doesn't stop time, so the truck must be held.
bool DrivesBehindMenu() {
    const InputiPhone* const driver = Driver();
    const bool isPaused = TakenScreen::byPause && UIPause::goesOn && UIPause::goesOn();
    return driver && driver->allowInput && (isPaused || TakenScreen::byMap || TakenScreen::byBuilder);
}

// ---- What ends is over

bool TimeIsSlow() {
    return Time::Scale() < Timescale::Normal() && ScreenIsFree() && !TakenScreen::byPhoto &&
           !RuntimeSceneEditor::IsRunning() && !GameModeMachine::IsIn("GameModeReplay");
}

// Whoever takes the picture for a while gives it back. Before a run, another camera may show the level until the player goes on.
bool PictureIsEmpty() {
    const InputiPhone* const driver = Driver();
    return ModeNow() && driver && (driver->allowInput || TakenScreen::byPhoto) && !Generator::Cameras::CurrentCamera() &&
           !RuntimeSceneEditor::IsRunning();
}

bool FliesInEvent() {
    const FreeroamEvents* const events = FreeroamEvents::current.Get();
    return events && events->EventTeleportLocked() && Find::First<RuntimeDroneCamera>();
}

// In a match, others may take the player's truck away, and their clock goes on. Whoever flies over a course before the start sees
// the clock that will run.
bool DisplaysRemain() {
    const auto isShown = [](const Menu* display) { return display->Visibility(); };
    return ModeNow() && !GameModeMachine::IsIn("GameModeMultiplayerMainMenu") && !Driver() && !Find::First<CameraFlight>() &&
           (std::ranges::any_of(Find::All<UITimerCountDown>(), isShown) ||
            std::ranges::any_of(Find::All<UITrick>(), isShown));
}

bool ClockIsHidden() {
    const InputiPhone* const driver = Driver();
    return ModeNow() && GameModeMachine::IsIn("GameModeFreestyle") && driver && driver->allowInput && ScreenIsFree() &&
           !TakenScreen::byPhoto &&
           std::ranges::none_of(Find::All<UITimerCountDown>(), [](const Menu* clock) { return clock->Visibility(); });
}

// Whatever keeps keys or the pause menu from the player says so in TakenScreen.
bool IsTakenByNothing() {
    return (TakenScreen::byPhoto && !Find::First<PostRunScreen>()) || (TakenScreen::byPause && !UIPause::Visible()) ||
           (TakenScreen::byBuilder && !RuntimeSceneEditor::IsRunning());
}

// ---- What is shown is what is stored

// In another language, the number changes its form only when the menu opens again.
bool CashIsWrong() {
    return ModeNow() && Database::profile && Language::CurrentLanguage() == LanguageId::English &&
           std::ranges::any_of(Find::All<UXMLController>(), [](const UXMLController* screen) {
               const auto label = screen->IsWired() ? screen->Root()->Find<doc::Label>("cash") : nullptr;
               return label && label->Get() != CashText(Database::profile->cash());
           });
}

// The garage's buttons say whether the body is hidden.
bool BodyIsNotAsChosen() {
    const TruckRoot* const truck = GarageScreenController::Truck();
    const auto garages = Find::All<GarageScreenController>();
    if (!truck || !truck->truckBody || garages.empty() || !garages[0]->IsWired() || !ModeNow()) return false;
    doc::Element& screen = *garages[0]->DialogRoot();
    const char* const button = screen.Has("mode-garage")     ? "bodytoggle-button"
                               : screen.Has("reward-vision") ? "bodyvision-button"
                                                             : nullptr;
    return button && !screen.Find({}, "inspector-popup") &&
           truck->truckBody->IsFadedOut() != screen.Find(button)->Has("is-on");
}

bool TruckIsWrong() {
    // The main menu shows a truck that can be bought first, and the designer one that nobody has chosen yet
    if (!ModeNow() || !Database::profile || GameModeMachine::IsIn("GameModeLiveryDesigner") ||
        GameModeMachine::IsIn("GameModeMainMenu"))
        return false;
    const TruckRoot* const truck = OwnTruck();
    return truck && truck->truckInfo && truck->truckInfo->oid != Database::profile->truck;
}

const LastingRule rules[] = {
    {&StartIsCovered, "The player can drive, but what they had opened before still lies over the game"},
    {&CountdownIsCovered, "The match is about to begin, but something lies over the room"},
    {&PauseMenuIsCovered, "Something lies over the buttons of the pause menu", 4},  // players don't stay there for long
    {&DrivesBehindMenu, "The player looks at a menu or the map, but their truck still obeys the keys"},
    {&TimeIsSlow, "Nothing lies over the game, but its time stands still or is slow"},
    {&PictureIsEmpty, "No camera shows the player's truck"},
    {&FliesInEvent, "The player takes part in an event, but still flies the drone"},
    {&DisplaysRemain, "Nobody drives any more, but the run's clock or score is still shown"},
    {&ClockIsHidden, "The run goes on, but its clock isn't shown"},
    {&IsTakenByNothing, "A photo, the pause menu or the builder has gone, but the game still keeps the keys for it"},
    {&BodyIsNotAsChosen, "The truck's body is hidden or shown, and the garage's button says otherwise"},
    {&CashIsWrong, "The player reads another amount of cash than they have"},
    {&TruckIsWrong, "The player's truck isn't the one that they have chosen"},
};

}  // namespace
}  // namespace game
