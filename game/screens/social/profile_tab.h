#pragma once

#include "game/screens/social/profile_menu.h"
#include "game/screens/social/user_helpers.h"

namespace game {

// Shows who is signed in, and lets the player sign in or out.
class ProfileTab final : public ProfileMenuTab {
public:
    void OnWired() override;
    void OnShown() override { RefreshState(); }
    static void Describe(engine::Type<ProfileTab>&);

private:
    void RefreshState();
    engine::Task<> CheckSession();
    engine::Task<> ChooseServer();
    void PopulateSignedIn();
    void SetState(std::string_view shown) const;
    engine::Task<> ShowWhatIsSaved();
    void AskToLogOut();
    engine::Task<> Logout(bool withCopy);

    engine::Task<> checking_, saved_;
    engine::Ref<ParseUserDetailsHelper> details_;
    engine::Subscription named_, loggedIn_, loggedOut_;
};

}  // namespace game
