#include "game/framework/ui/dialogs/popup_dialog.h"

#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"

using namespace engine;

namespace game {

PopupDialog& PopupDialog::Show(Popup popup) {
    auto* dialog = CreateDialog<PopupDialog>("UI/PopupDialog");
    if (!dialog) throw InvalidOperation("UI/PopupDialog is missing");
    dialog->GetObject().KeepAcrossLoads();
    dialog->SetText("title", popup.title);
    dialog->SetMessage(popup.message);
    const auto nameOf = [](int index) { return "button" + std::to_string(index); };
    for (int index = 0; Popup::Button & button : popup.buttons)
        dialog->AddButton(nameOf(index++), button.label, button.pressed, button.primary ? Role::Primary : Role::Plain);
    if (popup.backButton >= 0) dialog->SetBackButton(nameOf(popup.backButton));
    dialog->picture_ = popup.picture;
    dialog->back_ = std::move(popup.back);
    dialog->OnDialogClosed(std::move(popup.closed));
    return *dialog;
}

bool PopupDialog::WireUI(doc::Element& root) {
    const auto image = root.Find<doc::Image>("picture");
    image->Set(picture_, doc::Image::Fit::Crop);
    image->Class("hidden", !picture_);
    return PopupDialogBase::WireUI(root);
}
bool PopupDialog::OnBackRequested() {
    if (!back_) return PopupDialogBase::OnBackRequested();
    CloseAndCall(back_);
    return true;
}

void PopupDialog::Describe(Type<PopupDialog>& t) { t.Name("PopupDialog").Base<PopupDialogBase>(); }

}  // namespace game
