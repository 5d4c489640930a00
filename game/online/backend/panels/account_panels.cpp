#include "game/online/backend/panels/account_panels.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"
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
    if (!m_loginInFlight) Send().Forget();
}

void ParseLoginPanel::LoginWith(std::string emailOrUsername, std::string password) {
    SetEmail(std::move(emailOrUsername));
    m_passwordInput->Set(std::move(password));
    Login();
}

Task<> ParseLoginPanel::Send() {
    const std::string name = m_emailInput->Text(), password = m_passwordInput->Text();
    m_loginInFlight = true;
    m_onStartLogin.Raise();
    const bool succeeded = co_await Succeeds(ParseAccountAPI::LogInAsync(name, password, true));
    if (IsDestroyed()) co_return;
    m_loginInFlight = false;
    m_onEndLogin.Raise();
    if (succeeded) m_onLoginSuccess.Raise();
}

void ParseLoginPanel::OnDisable() {
    if (m_passwordInput) m_passwordInput->Set("");
}

Task<> ParseRegisterPanel::Send() {
    const std::string email = m_emailInput->Text(), name = m_usernameInput->Text(), password = m_passwordInput->Text();
    m_onStartRegister.Raise();
    const bool succeeded = co_await Succeeds(ParseAccountAPI::RegisterNewUserAsync(email, name, password, true));
    if (IsDestroyed()) co_return;
    m_onEndRegister.Raise();
    if (succeeded) m_onRegisterSuccess.Raise();
}

Task<> ParseAccountRecoveryPanel::Send() {
    const std::string email(Trim(m_emailInput->Text()));
    m_onStartRecovery.Raise();
    const bool succeeded = co_await Succeeds(ParseAccountAPI::RequestPasswordResetAsync(email, true));
    if (IsDestroyed()) co_return;
    m_onEndRecovery.Raise();
    if (!succeeded) co_return;
    m_onRequestSuccess.Raise();
    const std::string password = co_await PasswordResetCodeDialog::Open(email).WaitForResult<std::string>();
    if (!IsDestroyed() && !password.empty()) LogInWithNewPassword(email, password);
}

void ParseAccountRecoveryPanel::LogInWithNewPassword(std::string email, std::string password) {
    auto* login = GetTransform().Parent()->Get<ParseLoginPanel>(Where::Below, Inactive::Include);
    if (!login) return;
    if (login->m_tab) login->m_tab->Set(true);
    login->LoginWith(std::move(email), std::move(password));
}

void ParseDeleteUserPanel::DeleteUser() {
    const std::string name = m_emailInput->Text(), password = m_passwordInput->Text();
    m_onStartDeletion.Raise();
    ParseAccountAPI::DeleteUserAsync(name, password, true, [self = Ref(this)] {
        if (self) self->m_onDeletionSuccess.Raise();
    });
    m_onEndDeletion.Raise();
}

void ParseDeleteUserPanel::OnDisable() {
    if (m_passwordInput) m_passwordInput->Set("");
}

void ParseLoginPanel::Describe(Type<ParseLoginPanel>& t) {
    t.Name("ParseLoginPanel").Base<Behaviour>();
    t.Field("m_emailInput", &ParseLoginPanel::m_emailInput);
    t.Field("m_passwordInput", &ParseLoginPanel::m_passwordInput);
    t.Field("m_tab", &ParseLoginPanel::m_tab);
    t.Field("m_onStartLogin", &ParseLoginPanel::m_onStartLogin);
    t.Field("m_onEndLogin", &ParseLoginPanel::m_onEndLogin);
    t.Field("m_onLoginSuccess", &ParseLoginPanel::m_onLoginSuccess);
    t.Method("SetEmail", &ParseLoginPanel::SetEmail);
    t.Method("Login", &ParseLoginPanel::Login);
}

void ParseRegisterPanel::Describe(Type<ParseRegisterPanel>& t) {
    t.Name("ParseRegisterPanel").Base<Behaviour>();
    t.Field("m_usernameInput", &ParseRegisterPanel::m_usernameInput);
    t.Field("m_emailInput", &ParseRegisterPanel::m_emailInput);
    t.Field("m_passwordInput", &ParseRegisterPanel::m_passwordInput);
    t.Field("m_tab", &ParseRegisterPanel::m_tab);
    t.Field("m_onStartRegister", &ParseRegisterPanel::m_onStartRegister);
    t.Field("m_onEndRegister", &ParseRegisterPanel::m_onEndRegister);
    t.Field("m_onRegisterSuccess", &ParseRegisterPanel::m_onRegisterSuccess);
    t.Method("Register", &ParseRegisterPanel::Register);
}

void ParseAccountRecoveryPanel::Describe(Type<ParseAccountRecoveryPanel>& t) {
    t.Name("ParseAccountRecoveryPanel").Base<Behaviour>();
    t.Field("m_emailInput", &ParseAccountRecoveryPanel::m_emailInput);
    t.Field("m_onStartRecovery", &ParseAccountRecoveryPanel::m_onStartRecovery);
    t.Field("m_onEndRecovery", &ParseAccountRecoveryPanel::m_onEndRecovery);
    t.Field("m_onRequestSuccess", &ParseAccountRecoveryPanel::m_onRequestSuccess);
    t.Method("RequestPasswordReset", &ParseAccountRecoveryPanel::RequestPasswordReset);
}

void ParseDeleteUserPanel::Describe(Type<ParseDeleteUserPanel>& t) {
    t.Name("ParseDeleteUserPanel").Base<Behaviour>();
    t.Field("m_emailInput", &ParseDeleteUserPanel::m_emailInput);
    t.Field("m_passwordInput", &ParseDeleteUserPanel::m_passwordInput);
    t.Field("m_onStartDeletion", &ParseDeleteUserPanel::m_onStartDeletion);
    t.Field("m_onEndDeletion", &ParseDeleteUserPanel::m_onEndDeletion);
    t.Field("m_onDeletionSuccess", &ParseDeleteUserPanel::m_onDeletionSuccess);
    t.Method("SetEmail", &ParseDeleteUserPanel::SetEmail);
    t.Method("DeleteUser", &ParseDeleteUserPanel::DeleteUser);
}

}  // namespace game
