#include "game/social/sign_in.h"

#include "game/OnlineServices/Parse/account.h"
#include "game/OnlineServices/Parse/connection.h"
#include "game/framework/ui/dialogs/dialog_util.h"

using namespace engine;

namespace game {

Task<bool> SignInOver(Ref<UXMLDialog> dialog) {
    using enum UserValidationOptions;
    co_await ParseUtil::InitializeParse();
    if (ParseAccountAPI::IsUserSessionValidated()) co_return true;
    if (!ParseUtil::IsInitialized()) {
        DialogUtil::ShowInfoDialog(kNoConnection);
        co_return false;
    }
    dialog->Hide();
    const bool signedIn = co_await ParseAccountAPI::ValidateUserSessionAsync(ErrorPopup | DisplaySpinner | PromptLogin);
    if (dialog) dialog->Show();
    co_return signedIn;
}

}  // namespace game
