// Dialogs that step aside come back, those that the player has left are gone, and a wheel turns only while something is on its way.
// All this is often forgotten on one of several ways.
#include <algorithm>
#include <memory>

#include "engine/net/traffic.h"
#include "engine/scene/find.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/framework/ui/disable_legacy_ui.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/taken_screen.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/qa/steps/lasting_rule.h"
#include "game/replay/viewer/replay_viewer.h"
#include "game/screens/levels/store_dialog.h"
#include "game/screens/menus/main_menu.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {
namespace {

bool IsInMenu() {
    return !GameModeMachine::loading &&
           (GameModeMachine::IsIn("GameModeMainMenu") || GameModeMachine::IsIn("GameModeGarage") ||
            GameModeMachine::IsIn("GameModeChampionship"));
}
bool MenuIsFree() { return IsInMenu() && ScreenIsFree() && !TakenScreen::byLogin && !TakenScreen::byPhoto; }

// A dialog hides for another one, or for a photo. In the editor, some are there for later.
bool DialogStaysAway() {
    return MenuIsFree() && std::ranges::any_of(Find::All<UXMLDialog>(), [](const UXMLDialog* dialog) {
               return dialog->IsWired() && !dialog->IsClosing() && dialog->State() == UXMLDialog::VisualState::Hidden;
           });
}

// The store's screens are looked at everywhere, also in the editor. They step aside for each other, a login or a replay.
bool ScreenStaysAway() {
    const auto all = Find::All<StoreDialog>();
    const auto isAway = [](const StoreDialog* screen) {
        return screen->IsWired() && !screen->IsClosing() && screen->State() == UXMLDialog::VisualState::Hidden;
    };
    return std::ranges::any_of(all, isAway) && std::ranges::all_of(all, isAway) && ScreenIsFree() && !TakenScreen::byLogin &&
           ModeNow() && !Find::First<ReplayViewer>();
}

bool MenuStaysAway() {
    const MainMenu* const menu = MenuIsFree() ? MainMenu::Instance() : nullptr;
    return menu && menu->IsWired() && menu->Root()->Has("aside") && !DisableLegacyUI::WantsDisableLegacyUI();
}

bool WheelTurnsForNothing() {
    const auto* const top = dynamic_cast<const PopupDialog*>(UXMLDialog::TopModal());
    return IsInMenu() && top && !Traffic::IsUnderWay() && top->Root()->Find({}, "busy");
}

// A popup may stay: the game says something by it, and the player hasn't read it yet.
bool DialogComesAlong() {
    static std::weak_ptr<GameModeBase> modeBefore;
    static Ref<UXMLDialog> open, left;
    const GameModeMachine* const machine = GameModeMachine::Instance();
    if (!machine || !machine->mode || GameModeMachine::loading || machine->ChangingMode()) return false;
    if (modeBefore.lock() != machine->mode) modeBefore = machine->mode, left = open;
    open = UXMLDialog::TopModal();
    return open && open == left && !dynamic_cast<PopupDialog*>(open.Get());
}

const LastingRule rules[] = {
    {&DialogStaysAway, "A dialog has stepped aside for something that is gone, and doesn't come back"},
    {&ScreenStaysAway, "All screens of the store have stepped aside, and none comes back"},
    {&MenuStaysAway, "The main menu has stepped aside for something that is gone, and doesn't come back"},
    {&WheelTurnsForNothing, "A wheel turns, but nothing is on its way", 100},
    {&DialogComesAlong, "The player has gone elsewhere, but what was open before still lies over it"},
};

}  // namespace
}  // namespace game
