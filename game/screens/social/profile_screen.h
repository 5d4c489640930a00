#pragma once

#include "engine/core/cancel.h"
#include "game/framework/ui/user_interface.h"

namespace game {

class AdvancedTextField;
class UISpinner;

// The account on a canvas of its own, for scenes without documents: players sign in or up right here. Nothing in the game
// opens it.
//     UI::Create<ProfileMenuUI>("UI/account/Profile")->SetActive(true);
class ProfileMenuUI final : public UI {
public:
    engine::Ref<canvas::Button> backButton, loginButton, logoutButton, signUpButton, bannedPlayersButton;
    engine::Ref<UISpinner> spinner;  // shown while a request runs
    engine::Ref<AdvancedTextField> emailInput, passwordInput, usernameInput;
    engine::Ref<canvas::Label> profileEmail, profileUsername, readers;
    engine::Ref<engine::SceneObject> loginFields, profileFields;  // the form; what is shown to players who are signed in

    void OnClickBack();  // also gives up signing in
    void OnClickLogin() { LogIn().Forget(); }
    void OnClickSignup();  // the first press only shows the field for the name
    void OnClickLogout();
    void OnClickBannedPlayers();

    static void Describe(engine::Type<ProfileMenuUI>&);

private:
    void OnSetActive(bool) override;
    engine::Task<> InitAsync();
    engine::Task<> LogIn();
    engine::Task<> SignUp();

    engine::Cancel Begin();  // a request takes the place of the one before, and keeps the player from starting another
    void BlockInput();
    void ShowAccount();
    void ShowForm(bool withName);

    engine::CancelSource request_;
};

}  // namespace game
