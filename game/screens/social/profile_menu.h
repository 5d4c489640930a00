#pragma once

#include "game/framework/ui/uxml_dialog.h"

namespace game {

// Who is signed in, and the ways in and out.
class ProfileMenu final : public UXMLDialog {
public:
    static ProfileMenu& Open() { return Spawn<ProfileMenu>(); }

    static void Describe(engine::Type<ProfileMenu>&);

private:
    int PanelSortingOrder() const override { return 30000; }
    bool WireUI(doc::Element& root) override;
    void OnWired() override;
    void OnUnwire() override;

    void RefreshState();
    engine::Task<> CheckSession();
    void PopulateSignedIn();
    void SetState(std::string_view panel, std::string_view focused);
    void OpenLogin();
    engine::Task<> Logout();

    engine::Task<> checking_;
    engine::Subscription loggedIn_, loggedOut_;
};

}  // namespace game
