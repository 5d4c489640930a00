#pragma once

#include <string>

#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "engine/ui/canvas/controls.h"
#include "game/framework/ui/canvas_names.h"

// The pages of the login menu. They check nothing and show no error: ParseAccountAPI does both. A request raises one event
// when it starts, and another when it ends.
namespace game {

class ParseLoginPanel final : public engine::Behaviour {
public:
    engine::Ref<canvas::InputField> emailInput, passwordInput;  // the first takes a username too
    engine::Ref<canvas::Toggle> tab;
    engine::WiredEvent<> onStartLogin, onEndLogin, onLoginSuccess;

    void SetEmail(std::string email) { emailInput->Set(std::move(email)); }
    void Login();  // does nothing while a login is under way
    void LoginWith(std::string emailOrUsername, std::string password);

    void OnDisable() override;
    static void Describe(engine::Type<ParseLoginPanel>&);

private:
    engine::Task<> Send();

    bool loginInFlight_ = false;
};

class ParseRegisterPanel final : public engine::Behaviour {
public:
    engine::Ref<canvas::InputField> usernameInput, emailInput, passwordInput;
    engine::Ref<canvas::Toggle> tab;
    engine::WiredEvent<> onStartRegister, onEndRegister, onRegisterSuccess;

    void Register() { Send().Forget(); }

    void OnEnable() override;
    static void Describe(engine::Type<ParseRegisterPanel>&);

private:
    engine::Task<> Send();
};

// Has a code mailed, asks for it and a new password, and logs in with that.
class ParseAccountRecoveryPanel final : public engine::Behaviour {
public:
    engine::Ref<canvas::InputField> emailInput;
    engine::WiredEvent<> onStartRecovery, onEndRecovery, onRequestSuccess;

    void RequestPasswordReset() { Send().Forget(); }
    void LogInWithNewPassword(std::string email, std::string password);

    static void Describe(engine::Type<ParseAccountRecoveryPanel>&);

private:
    engine::Task<> Send();
};

// The request ends when the player is asked to confirm. Whether the account was deleted is known later.
class ParseDeleteUserPanel final : public engine::Behaviour {
public:
    engine::Ref<canvas::InputField> emailInput, passwordInput;
    engine::WiredEvent<> onStartDeletion, onEndDeletion, onDeletionSuccess;

    void SetEmail(std::string email) { emailInput->Set(std::move(email)); }
    void DeleteUser();

    void OnDisable() override;
    static void Describe(engine::Type<ParseDeleteUserPanel>&);
};

}  // namespace game
