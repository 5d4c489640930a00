#pragma once

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/ui/canvas_names.h"
#include "game/online/backend/parse_user.h"

// For screens that show who is signed in.
namespace game {

// The name, and the row of an administrator. It follows logins and logouts; the first refresh is up to its screen.
class ParseUserDetailsHelper final : public engine::Behaviour {
public:
    engine::WiredEvent<std::string> updateUsername;
    engine::Ref<engine::SceneObject> adminRow;
    engine::Ref<canvas::Label> username;  // made as wide as the name, so that a button can follow it
    float usernameMaxWidth = 0;           // 0: as wide as the label is at first

    void RefreshUserDetails(const ParseUser*);
    void RefreshUserDetailsForCurrentUser();
    void EditUsername();
    static bool IsAcceptableUsername(const std::string&);
    void OnClickAdmin();

    void OnEnable() override;
    void OnDisable() override;
    static void Describe(engine::Type<ParseUserDetailsHelper>&);

private:
    static void ApplyUsername(std::string);
    void FitUsernameWidth();
    void WireAdminRow();
};

// Finds out whether somebody is signed in, when it starts and when it is asked to.
class ParseUserManagementHelper final : public engine::Behaviour {
public:
    engine::WiredEvent<> onValidating, onUserSignedIn, onNoAccountSignedIn, onUserWasLoggedOut;

    void RefreshUserLoginState() { Refresh().Forget(); }
    void SignOut() { SignOutAsync().Forget(); }

    void OnStart() override { RefreshUserLoginState(); }
    static void Describe(engine::Type<ParseUserManagementHelper>&);

private:
    engine::Task<> Refresh();
    engine::Task<> SignOutAsync();
};

}  // namespace game
