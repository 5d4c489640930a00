#include "game/framework/ui/dialogs/display_dialogs.h"

#include "engine/types/type.h"
#include "game/framework/ui/input/ui_event_utilities.h"

using namespace engine;

namespace game {

static Task<> DestroyAfter(Awaited lifetime, Ref<PopupDialogBase> popup, Promise<> over) {
    try {
        co_await lifetime;
    } catch (const std::exception&) {  // whoever started the task hears of it
    }
    over.TrySet();
    if (popup) popup->Destroy();
}

void DisplayOnlyPopupDialog::LiveAsLongAs(Awaited lifetime) {
    const Promise<> over;
    UIEventUtilities::DisableUntilTaskCompletes(over);
    DestroyAfter(std::move(lifetime), this, over).Forget();
}

CancellableDisplayPopupDialog* CancellableDisplayPopupDialog::CreateCancellableDisplayDialog(LanguageKey message,
                                                                                             AssetKey key) {
    auto* popup = CreateDisplayOnlyDialog<CancellableDisplayPopupDialog>(std::move(message), {}, std::move(key));
    if (!popup) return nullptr;
    const auto cancel = [popup] {
        popup->cancelled_ = true;
        popup->onDialogCancelled_.Raise();
    };
    popup->AddButton("cancel", CommonKeys::Cancel, cancel, Role::Back);
    return popup;
}
void CancellableDisplayPopupDialog::OnDialogCancelled(Callback call) {
    if (call && AnimState() == AnimationState::Closed) call();
    else onDialogCancelled_.Add(std::move(call));
}

void DisplayOnlyPopupDialog::Describe(Type<DisplayOnlyPopupDialog>& t) {
    t.Name("VYRGames.UserInterface.Dialogs.DisplayOnlyPopupDialog").Base<PopupDialogBase>();
}
void CancellableDisplayPopupDialog::Describe(Type<CancellableDisplayPopupDialog>& t) {
    t.Name("VYRGames.UserInterface.Dialogs.CancellableDisplayPopupDialog").Base<DisplayOnlyPopupDialog>();
}

}  // namespace game
