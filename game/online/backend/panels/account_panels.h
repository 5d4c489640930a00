#pragma once

#include <string>

#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "engine/ui/canvas/controls.h"
#include "game/framework/ui/canvas_names.h"

// The pages of the login menu. They check nothing and show no error: ParseAccountAPI does both. The events of start and
// end frame each request.
namespace game {

class ParseLoginPanel final : public engine::Behaviour {
public:
    engine::Ref<canvas::InputField> m_emailInput, m_passwordInput;  // the first takes a username too
    engine::Ref<canvas::Toggle> m_tab;
    engine::WiredEvent<> m_onStartLogin, m_onEndLogin, m_onLoginSuccess;

    void SetEmail(std::string email) { m_emailInput->Set(std::move(email)); }
    void Login();  // nothing while one is on its way
    void LoginWith(std::string emailOrUsername, std::string password);

    void OnDisable() override;
    static void Describe(engine::Type<ParseLoginPanel>&);

private:
    engine::Task<> Send();

    bool m_loginInFlight = false;
};

class ParseRegisterPanel final : public engine::Behaviour {
public:
    engine::Ref<canvas::InputField> m_usernameInput, m_emailInput, m_passwordInput;
    engine::Ref<canvas::Toggle> m_tab;
    engine::WiredEvent<> m_onStartRegister, m_onEndRegister, m_onRegisterSuccess;

    void Register() { Send().Forget(); }

    static void Describe(engine::Type<ParseRegisterPanel>&);

private:
    engine::Task<> Send();
};

// Has a code mailed, asks for it and a new password, and logs in with that.
class ParseAccountRecoveryPanel final : public engine::Behaviour {
public:
    engine::Ref<canvas::InputField> m_emailInput;
    engine::WiredEvent<> m_onStartRecovery, m_onEndRecovery, m_onRequestSuccess;

    void RequestPasswordReset() { Send().Forget(); }
    void LogInWithNewPassword(std::string email, std::string password);

    static void Describe(engine::Type<ParseAccountRecoveryPanel>&);

private:
    engine::Task<> Send();
};

// Its request ends when the player is asked whether he means it; success comes later.
class ParseDeleteUserPanel final : public engine::Behaviour {
public:
    engine::Ref<canvas::InputField> m_emailInput, m_passwordInput;
    engine::WiredEvent<> m_onStartDeletion, m_onEndDeletion, m_onDeletionSuccess;

    void SetEmail(std::string email) { m_emailInput->Set(std::move(email)); }
    void DeleteUser();

    void OnDisable() override;
    static void Describe(engine::Type<ParseDeleteUserPanel>&);
};

}  // namespace game
