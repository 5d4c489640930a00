#include "game/framework/ui/dialogs/builders.h"

using namespace engine;

namespace game {

ConfirmDialogBuilder ConfirmDialogBuilder::Create(LanguageKey message) {
    ConfirmDialogBuilder builder;
    builder.message_ = std::move(message);
    return builder;
}
ConfirmDialogBuilder ConfirmDialogBuilder::CreateYesNo(LanguageKey message) {
    return Create(std::move(message)).WithConfirmKey(CommonKeys::Yes).WithDenyKey(CommonKeys::No);
}
ConfirmDialog* ConfirmDialogBuilder::BuildDialog(AssetKey key) {
    return ConfirmDialog::CreateConfirmDialog(message_, denyKey_, confirmKey_, denyHandler_, confirmHandler_, key);
}

DontShowAgainPopupDialogBuilder DontShowAgainPopupDialogBuilder::Create(std::shared_ptr<IDontShowAgainHandler> handler,
                                                                        LanguageKey message) {
    if (!handler) throw NullArgument("handler");
    DontShowAgainPopupDialogBuilder builder;
    builder.dontshowHandler_ = std::move(handler);
    builder.message_ = std::move(message);
    return builder;
}
DontShowAgainPopupDialog* DontShowAgainPopupDialogBuilder::BuildDialog(AssetKey key) {
    return DontShowAgainPopupDialog::CreateDontShowAgainDialog(dontshowHandler_, message_, denyKey_, confirmKey_,
                                                               denyHandler_, confirmHandler_, key);
}

InfoDialogBuilder InfoDialogBuilder::Create(LanguageKey message) {
    InfoDialogBuilder builder;
    builder.message_ = std::move(message);
    builder.dismissKey_ = CommonKeys::Ok;
    return builder;
}
InfoDialogBuilder InfoDialogBuilder::CreateRawMessage(std::string_view text) {
    return Create(LanguageKey("preformatted", "{0}").With(text));
}
InfoDialog* InfoDialogBuilder::BuildDialog(AssetKey key) {
    return InfoDialog::CreateInfoDialog(message_, dismissKey_, dismissAction_, key);
}

DisplayOnlyPopupDialogBuilder DisplayOnlyPopupDialogBuilder::Create(LanguageKey message) {
    DisplayOnlyPopupDialogBuilder builder;
    builder.message_ = std::move(message);
    return builder;
}
DisplayOnlyPopupDialogBuilder& DisplayOnlyPopupDialogBuilder::WithLifetime(std::optional<Awaited> task) {
    if (task && lifetimeTask_) throw InvalidOperation("Lifetime task object has already been set.");
    return task ? Set(lifetimeTask_, std::move(task)) : *this;
}
DisplayOnlyPopupDialog* DisplayOnlyPopupDialogBuilder::BuildDialog(AssetKey key) {
    return DisplayOnlyPopupDialog::CreateDisplayOnlyDialog(message_, std::exchange(lifetimeTask_, std::nullopt), key);
}

ListSelectionDialogBuilder ListSelectionDialogBuilder::Create(LanguageKey title, LanguageKey message) {
    ListSelectionDialogBuilder builder;
    builder.title_ = std::move(title);
    builder.message_ = std::move(message);
    return builder;
}
ListSelectionDialogBuilder& ListSelectionDialogBuilder::AddItems(const std::vector<ListSelectionItem>& items) {
    items_.insert(items_.end(), items.begin(), items.end());
    return *this;
}
ListSelectionDialog* ListSelectionDialogBuilder::BuildDialog(AssetKey key) {
    return ListSelectionDialog::CreateListSelectionDialog(title_, message_, items_, cancelKey_, cancelCallback_, key);
}

TextInputDialogBuilder TextInputDialogBuilder::Create(TextInputDialog::Validator validator, LanguageKey message) {
    if (!validator) throw NullArgument("validator");
    TextInputDialogBuilder builder;
    builder.validator_ = std::move(validator);
    builder.message_ = std::move(message);
    return builder;
}
TextInputDialog* TextInputDialogBuilder::BuildDialog(AssetKey key) {
    return TextInputDialog::CreateTextInputDialog(validator_, message_, cancelKey_, enterKey_, placeholder_, cancelCallback_,
                                                  enterCallback_, key);
}

ThreeOptionDialogBuilder ThreeOptionDialogBuilder::Create(LanguageKey title, LanguageKey message) {
    ThreeOptionDialogBuilder builder;
    builder.title_ = std::move(title);
    builder.message_ = std::move(message);
    return builder;
}
ThreeOptionDialog* ThreeOptionDialogBuilder::BuildDialog(AssetKey key) {
    return ThreeOptionDialog::CreateTheOptionDialog(title_, message_, op1Key_, op2Key_, op3Key_, op1Handler_, op2Handler_,
                                                    op3Handler_, key);
}

}  // namespace game
