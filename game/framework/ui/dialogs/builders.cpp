#include "game/framework/ui/dialogs/builders.h"

using namespace engine;

namespace VYRGames::UserInterface::Dialogs {

ConfirmDialogBuilder ConfirmDialogBuilder::Create(LanguageKey message) {
    ConfirmDialogBuilder builder;
    builder.m_message = std::move(message);
    return builder;
}
ConfirmDialogBuilder ConfirmDialogBuilder::CreateYesNo(LanguageKey message) {
    return Create(std::move(message)).WithConfirmKey(CommonKeys::Yes).WithDenyKey(CommonKeys::No);
}
ConfirmDialog* ConfirmDialogBuilder::BuildDialog(AssetKey key) {
    return ConfirmDialog::CreateConfirmDialog(m_message, m_denyKey, m_confirmKey, m_denyHandler, m_confirmHandler, key);
}

DontShowAgainPopupDialogBuilder DontShowAgainPopupDialogBuilder::Create(std::shared_ptr<IDontShowAgainHandler> handler,
                                                                        LanguageKey message) {
    if (!handler) throw NullArgument("handler");
    DontShowAgainPopupDialogBuilder builder;
    builder.m_dontshowHandler = std::move(handler);
    builder.m_message = std::move(message);
    return builder;
}
DontShowAgainPopupDialog* DontShowAgainPopupDialogBuilder::BuildDialog(AssetKey key) {
    return DontShowAgainPopupDialog::CreateDontShowAgainDialog(m_dontshowHandler, m_message, m_denyKey, m_confirmKey,
                                                               m_denyHandler, m_confirmHandler, key);
}

InfoDialogBuilder InfoDialogBuilder::Create(LanguageKey message) {
    InfoDialogBuilder builder;
    builder.m_message = std::move(message);
    builder.m_dismissKey = CommonKeys::Ok;
    return builder;
}
InfoDialogBuilder InfoDialogBuilder::CreateRawMessage(std::string_view text) {
    return Create(LanguageKey("preformatted", "{0}").With(text));
}
InfoDialog* InfoDialogBuilder::BuildDialog(AssetKey key) {
    return InfoDialog::CreateInfoDialog(m_message, m_dismissKey, m_dismissAction, key);
}

DisplayOnlyPopupDialogBuilder DisplayOnlyPopupDialogBuilder::Create(LanguageKey message) {
    DisplayOnlyPopupDialogBuilder builder;
    builder.m_message = std::move(message);
    return builder;
}
DisplayOnlyPopupDialogBuilder& DisplayOnlyPopupDialogBuilder::WithLifetime(std::optional<Awaited> task) {
    if (task && m_lifetimeTask) throw InvalidOperation("Lifetime task object has already been set.");
    return task ? Set(m_lifetimeTask, std::move(task)) : *this;
}
DisplayOnlyPopupDialog* DisplayOnlyPopupDialogBuilder::BuildDialog(AssetKey key) {
    return DisplayOnlyPopupDialog::CreateDisplayOnlyDialog(m_message, std::exchange(m_lifetimeTask, std::nullopt), key);
}

ListSelectionDialogBuilder ListSelectionDialogBuilder::Create(LanguageKey title, LanguageKey message) {
    ListSelectionDialogBuilder builder;
    builder.m_title = std::move(title);
    builder.m_message = std::move(message);
    return builder;
}
ListSelectionDialogBuilder& ListSelectionDialogBuilder::AddItems(const std::vector<ListSelectionItem>& items) {
    m_items.insert(m_items.end(), items.begin(), items.end());
    return *this;
}
ListSelectionDialog* ListSelectionDialogBuilder::BuildDialog(AssetKey key) {
    return ListSelectionDialog::CreateListSelectionDialog(m_title, m_message, m_items, m_cancelKey, m_cancelCallback, key);
}

TextInputDialogBuilder TextInputDialogBuilder::Create(TextInputDialog::Validator validator, LanguageKey message) {
    if (!validator) throw NullArgument("validator");
    TextInputDialogBuilder builder;
    builder.m_validator = std::move(validator);
    builder.m_message = std::move(message);
    return builder;
}
TextInputDialog* TextInputDialogBuilder::BuildDialog(AssetKey key) {
    return TextInputDialog::CreateTextInputDialog(m_validator, m_message, m_cancelKey, m_enterKey, m_placeholder,
                                                  m_cancelCallback, m_enterCallback, key);
}

ThreeOptionDialogBuilder ThreeOptionDialogBuilder::Create(LanguageKey title, LanguageKey message) {
    ThreeOptionDialogBuilder builder;
    builder.m_title = std::move(title);
    builder.m_message = std::move(message);
    return builder;
}
ThreeOptionDialog* ThreeOptionDialogBuilder::BuildDialog(AssetKey key) {
    return ThreeOptionDialog::CreateTheOptionDialog(m_title, m_message, m_op1Key, m_op2Key, m_op3Key, m_op1Handler,
                                                    m_op2Handler, m_op3Handler, key);
}

}  // namespace VYRGames::UserInterface::Dialogs
