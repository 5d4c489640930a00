#include "game/online/backend/panels/account_panels.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/util/trim.h"
#include "game/online/backend/panels/password_reset_code_dialog.h"
#include "game/online/backend/registration.h"

using namespace engine;

namespace game {
namespace {

// The end must be told whatever happens, or the menu would stay busy.
template <class T> Task<bool> Succeeds(Task<Response<T>> request) {
    try {
        co_return (co_await std::move(request)).Success();
    } catch (const std::exception&) {
        Log::Exception(std::current_exception());
        co_return false;
    }
}

}  // namespace

void ParseLoginPanel::Login() {
    if (!loginInFlight_) Send().Forget();
}

void ParseLoginPanel::LoginWith(std::string emailOrUsername, std::string password) {
    SetEmail(std::move(emailOrUsername));
    passwordInput->Set(std::move(password));
    Login();
}

Task<> ParseLoginPanel::Send() {
    const std::string name = emailInput->Text(), password = passwordInput->Text();
    loginInFlight_ = true;
    onStartLogin.Raise();
    const bool succeeded = co_await Succeeds(ParseAccountAPI::LogInAsync(name, password, true));
    if (IsDestroyed()) co_return;
    loginInFlight_ = false;
    onEndLogin.Raise();
    if (succeeded) onLoginSuccess.Raise();
}

void ParseLoginPanel::OnDisable() {
    if (passwordInput) passwordInput->Set("");
}

void ParseRegisterPanel::OnEnable() {
    if (usernameInput) usernameInput->Select();
}

Task<> ParseRegisterPanel::Send() {
    const std::string email = emailInput->Text(), name = usernameInput->Text(), password = passwordInput->Text();
    if (!co_await OnlineChat::MayPublish() || IsDestroyed()) co_return;
    onStartRegister.Raise();
    const bool succeeded = co_await Succeeds(ParseAccountAPI::RegisterNewUserAsync(email, name, password, true));
    if (IsDestroyed()) co_return;
    onEndRegister.Raise();
    if (succeeded) onRegisterSuccess.Raise();
}

Task<> ParseAccountRecoveryPanel::Send() {
    const std::string email(Trim(emailInput->Text()));
    onStartRecovery.Raise();
    const auto asked = co_await ParseAccountAPI::RequestPasswordResetAsync(email, true);
    if (IsDestroyed()) co_return;
    onEndRecovery.Raise();
    if (!asked.Success()) co_return;
    onRequestSuccess.Raise();
    const std::string password = co_await PasswordResetCodeDialog::Open(email, asked.Value()).WaitForResult<std::string>();
    if (!IsDestroyed() && !password.empty()) LogInWithNewPassword(email, password);
}

void ParseAccountRecoveryPanel::LogInWithNewPassword(std::string email, std::string password) {
    auto* login = GetTransform().Parent()->Get<ParseLoginPanel>(Where::Below, Inactive::Include);
    if (!login) return;
    if (login->tab) login->tab->Set(true);
    login->LoginWith(std::move(email), std::move(password));
}

void ParseDeleteUserPanel::DeleteUser() {
    const std::string name = emailInput->Text(), password = passwordInput->Text();
    onStartDeletion.Raise();
    ParseAccountAPI::DeleteUserAsync(name, password, true, [self = Ref(this)] {
        if (self) self->onDeletionSuccess.Raise();
    });
    onEndDeletion.Raise();
}

void ParseDeleteUserPanel::OnDisable() {
    if (passwordInput) passwordInput->Set("");
}

void ParseLoginPanel::Describe(Type<ParseLoginPanel>& t) {
    t.Name("ParseLoginPanel").Base<Behaviour>();
    t.Field("m_emailInput", &ParseLoginPanel::emailInput);
    t.Field("m_passwordInput", &ParseLoginPanel::passwordInput);
    t.Field("m_tab", &ParseLoginPanel::tab);
    t.Field("m_onStartLogin", &ParseLoginPanel::onStartLogin);
    t.Field("m_onEndLogin", &ParseLoginPanel::onEndLogin);
    t.Field("m_onLoginSuccess", &ParseLoginPanel::onLoginSuccess);
    t.Method("SetEmail", &ParseLoginPanel::SetEmail);
    t.Method("Login", &ParseLoginPanel::Login);
}

void ParseRegisterPanel::Describe(Type<ParseRegisterPanel>& t) {
    t.Name("ParseRegisterPanel").Base<Behaviour>();
    t.Field("m_usernameInput", &ParseRegisterPanel::usernameInput);
    t.Field("m_emailInput", &ParseRegisterPanel::emailInput);
    t.Field("m_passwordInput", &ParseRegisterPanel::passwordInput);
    t.Field("m_tab", &ParseRegisterPanel::tab);
    t.Field("m_onStartRegister", &ParseRegisterPanel::onStartRegister);
    t.Field("m_onEndRegister", &ParseRegisterPanel::onEndRegister);
    t.Field("m_onRegisterSuccess", &ParseRegisterPanel::onRegisterSuccess);
    t.Method("Register", &ParseRegisterPanel::Register);
}

void ParseAccountRecoveryPanel::Describe(Type<ParseAccountRecoveryPanel>& t) {
    t.Name("ParseAccountRecoveryPanel").Base<Behaviour>();
    t.Field("m_emailInput", &ParseAccountRecoveryPanel::emailInput);
    t.Field("m_onStartRecovery", &ParseAccountRecoveryPanel::onStartRecovery);
    t.Field("m_onEndRecovery", &ParseAccountRecoveryPanel::onEndRecovery);
    t.Field("m_onRequestSuccess", &ParseAccountRecoveryPanel::onRequestSuccess);
    t.Method("RequestPasswordReset", &ParseAccountRecoveryPanel::RequestPasswordReset);
}

void ParseDeleteUserPanel::Describe(Type<ParseDeleteUserPanel>& t) {
    t.Name("ParseDeleteUserPanel").Base<Behaviour>();
    t.Field("m_emailInput", &ParseDeleteUserPanel::emailInput);
    t.Field("m_passwordInput", &ParseDeleteUserPanel::passwordInput);
    t.Field("m_onStartDeletion", &ParseDeleteUserPanel::onStartDeletion);
    t.Field("m_onEndDeletion", &ParseDeleteUserPanel::onEndDeletion);
    t.Field("m_onDeletionSuccess", &ParseDeleteUserPanel::onDeletionSuccess);
    t.Method("SetEmail", &ParseDeleteUserPanel::SetEmail);
    t.Method("DeleteUser", &ParseDeleteUserPanel::DeleteUser);
}

}  // namespace game
