#include "game/framework/ui/dialogs/choice_dialogs.h"

#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game {

InfoDialog* InfoDialog::CreateInfoDialog(LanguageKey message, LanguageKey dismissKey, Callback dismissed, AssetKey key) {
    auto* popup = CreateDialog<InfoDialog>(key.Valid() ? key : kDefaultAssetPath);
    if (!popup) return nullptr;
    popup->SetMessage(message);
    popup->AddButton("dismiss", Or(dismissKey, CommonKeys::Close), std::move(dismissed), Role::Primary);
    popup->SetBackButton("dismiss");
    return popup;
}
bool InfoDialog::WireUI(doc::Element& root) {
    if (!root.Find("buttons")) SetBackButton({});  // only its owner closes it
    PopupDialogBase::WireUI(root);
    if (const auto button = root.Find("dismiss"); button && root.Find("wheel")) button->Class("primary", false);
    return true;
}

DontShowAgainPopupDialog* DontShowAgainPopupDialog::CreateDontShowAgainDialog(std::shared_ptr<IDontShowAgainHandler> handler,
                                                                              LanguageKey message, LanguageKey denyKey,
                                                                              LanguageKey confirmKey, Callback denied,
                                                                              Callback confirmed, AssetKey key) {
    if (!handler) throw NullArgument("dontshowHandler");
    auto* popup = CreateConfirmDialog<DontShowAgainPopupDialog>(message, denyKey, confirmKey, std::move(denied),
                                                                std::move(confirmed), std::move(key));
    if (popup) popup->dontshowHandler_ = std::move(handler);
    return popup;
}
bool DontShowAgainPopupDialog::WireUI(doc::Element& root) {
    WireValueChanged<bool>(root.Find("dont-show"),
                           [this](doc::Changed<bool>& e) { dontshowHandler_->DontShowAgain(e.now); });
    return ConfirmDialog::WireUI(root);
}
void DontShowAgainPopupDialog::Refresh(doc::Element& root) {
    ConfirmDialog::Refresh(root);
    if (const auto toggle = root.Find<doc::Toggle>("dont-show"))
        toggle->SetCaption(
            Language::GetTranslation(Or(dontshowHandler_->ToggleKey(), {"menu_dont_show_again", "Don't Show Again"})));
}

ThreeOptionDialog* ThreeOptionDialog::CreateTheOptionDialog(LanguageKey title, LanguageKey message, LanguageKey key1,
                                                            LanguageKey key2, LanguageKey key3, Callback chosen1,
                                                            Callback chosen2, Callback chosen3, AssetKey key) {
    auto* popup = CreateDialog<ThreeOptionDialog>(key.Valid() ? key : kDefaultAssetPath);
    if (!popup) return nullptr;
    popup->SetText("title", std::move(title));
    popup->SetMessage(message);
    bool hasPrimary = false;
    const auto add = [&](const char* name, const LanguageKey& label, Callback chosen) {
        const Role role = label == CommonKeys::Cancel       ? Role::Back
                          : std::exchange(hasPrimary, true) ? Role::Plain
                                                            : Role::Primary;
        popup->AddButton(name, label, std::move(chosen), role);
    };
    add("option1", Or(key1, CommonKeys::Cancel), std::move(chosen1));
    add("option2", Or(key2, CommonKeys::Confirm), std::move(chosen2));
    add("option3", Or(key3, CommonKeys::Confirm), std::move(chosen3));
    return popup;
}

ListSelectionDialog* ListSelectionDialog::CreateListSelectionDialog(LanguageKey title, LanguageKey message,
                                                                    std::vector<ListSelectionItem> items,
                                                                    LanguageKey cancelKey, Callback cancelled,
                                                                    AssetKey key) {
    auto* popup = CreateDialog<ListSelectionDialog>(key.Valid() ? key : kDefaultAssetPath);
    if (!popup) return nullptr;
    popup->SetText("title", std::move(title));
    popup->SetMessage(message);
    popup->AddButton("cancel", Or(cancelKey, CommonKeys::Cancel), std::move(cancelled), Role::Back);
    popup->items_ = std::move(items);
    return popup;
}
bool ListSelectionDialog::WireUI(doc::Element& root) {
    const auto list = root.Find("items");
    if (!list) return false;
    list->Class("hidden", items_.empty());
    list->Content().Clear();
    for (const ListSelectionItem& item : items_) {
        const auto button = list->Content().AddNew<doc::Button>(item.displayName);
        button->SetMarkup(false);
        WireClick(button, [this, selected = item.onSelected] { CloseAndCall(selected); });
    }
    return PopupDialogBase::WireUI(root);
}

void InfoDialog::Describe(Type<InfoDialog>& t) {
    t.Name("VYRGames.UserInterface.Dialogs.InfoDialog").Base<PopupDialogBase>();
}
void ConfirmDialog::Describe(Type<ConfirmDialog>& t) {
    t.Name("VYRGames.UserInterface.Dialogs.ConfirmDialog").Base<PopupDialogBase>();
}
void DontShowAgainPopupDialog::Describe(Type<DontShowAgainPopupDialog>& t) {
    t.Name("VYRGames.UserInterface.Dialogs.DontShowAgainPopupDialog").Base<ConfirmDialog>();
}
void ThreeOptionDialog::Describe(Type<ThreeOptionDialog>& t) {
    t.Name("VYRGames.UserInterface.Dialogs.ThreeOptionDialog").Base<PopupDialogBase>();
}
void ListSelectionDialog::Describe(Type<ListSelectionDialog>& t) {
    t.Name("VYRGames.UserInterface.Dialogs.ListSelectionDialog").Base<PopupDialogBase>();
}

}  // namespace game
