#include "game/framework/ui/dialogs/builders.h"

using namespace engine;

namespace game {

ConfirmDialogBuilder ConfirmDialogBuilder::CreateYesNo(LanguageKey message) {
    ConfirmDialogBuilder builder(std::move(message));
    builder.WithConfirmKey(CommonKeys::Yes).WithDenyKey(CommonKeys::No);
    return builder;
}

DontShowAgainPopupDialogBuilder DontShowAgainPopupDialogBuilder::Create(std::shared_ptr<IDontShowAgainHandler> handler,
                                                                        LanguageKey message) {
    if (!handler) throw NullArgument("handler");
    DontShowAgainPopupDialogBuilder builder(std::move(message));
    builder.popup_.dontShowAgain = std::move(handler);
    return builder;
}

InfoDialogBuilder::InfoDialogBuilder(LanguageKey message)
    : PopupDialogBuilder({}, std::move(message), {{.label = CommonKeys::Ok, .primary = true, .name = "dismiss"}}) {
    popup_.backButton = 0;
}

DisplayOnlyPopupDialogBuilder& DisplayOnlyPopupDialogBuilder::WithLifetime(std::optional<Awaited> task) {
    if (task && popup_.lifetime) throw InvalidOperation("Lifetime task object has already been set.");
    return task ? Set(popup_.lifetime, std::move(task)) : *this;
}

ListSelectionDialogBuilder ListSelectionDialogBuilder::Create(LanguageKey title, LanguageKey message) {
    ListSelectionDialogBuilder builder(std::move(title), std::move(message),
                                       {{.label = CommonKeys::Cancel, .name = "cancel"}});
    builder.popup_.backButton = 0;
    return builder;
}
ListSelectionDialogBuilder& ListSelectionDialogBuilder::AddItems(const std::vector<ListSelectionItem>& items) {
    popup_.items.insert(popup_.items.end(), items.begin(), items.end());
    return *this;
}

TextInputDialogBuilder TextInputDialogBuilder::Create(std::function<bool(const std::string&)> validator,
                                                      LanguageKey message) {
    if (!validator) throw NullArgument("validator");
    TextInputDialogBuilder builder(
        {}, std::move(message),
        {{.label = CommonKeys::Cancel, .name = "cancel"}, {.label = CommonKeys::Done, .primary = true, .name = "enter"}});
    builder.popup_.backButton = 0;
    builder.popup_.input.emplace().validator = std::move(validator);
    return builder;
}

ThreeOptionDialogBuilder ThreeOptionDialogBuilder::Create(LanguageKey title, LanguageKey message) {
    ThreeOptionDialogBuilder builder(std::move(title), std::move(message),
                                     {{.label = CommonKeys::Cancel, .name = "option1"},
                                      {.label = CommonKeys::Confirm, .name = "option2"},
                                      {.label = CommonKeys::Confirm, .name = "option3"}});
    builder.Option(0, {});
    return builder;
}
// The first option that isn't "Cancel" becomes the main one.
ThreeOptionDialogBuilder& ThreeOptionDialogBuilder::Option(std::size_t index, const LanguageKey& key) {
    Label(index, key);
    popup_.backButton = -1;
    bool hasPrimary = false;
    for (int at = 0; Popup::Button & button : popup_.buttons) {
        const bool goesBack = button.label == CommonKeys::Cancel;
        button.primary = !goesBack && !std::exchange(hasPrimary, true);
        if (goesBack) popup_.backButton = at;
        at++;
    }
    return *this;
}

}  // namespace game
