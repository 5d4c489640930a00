#pragma once

#include <array>
#include <functional>

#include "game/framework/ui/uxml_dialog.h"

namespace game {

// One tab of the profile: a component of the dialog, destroyed with it.
class ProfileMenuTab : public engine::Behaviour {
public:
    void Wire(UXMLDialog& menu, doc::Ptr<doc::Element> panel);  // `panel` holds the elements of this tab

    virtual void OnWired() {}    // called once, when the panel exists
    virtual void OnShown() = 0;  // called each time that the player opens the tab

    static void Describe(engine::Type<ProfileMenuTab>&);

protected:
    UXMLDialog& Menu() const { return *menu_; }
    doc::Element& Panel() const { return *panel_; }
    void OnClick(std::string_view button, std::function<void()>) const;
    // Hides the profile for another menu. The returned function shows it again, and then calls `then`
    std::function<void()> StepAside(std::function<void()> then);
    void SignIn(std::function<void()> then);
    void ShowGate(std::string_view element, bool shown) const;  // shows a notice in place of elements that need an account
    // Whether the server knows the player. The answer may take a while, so check IsDestroyed afterwards.
    engine::Task<bool> HasAccount();

private:
    UXMLDialog* menu_ = nullptr;
    doc::Ptr<doc::Element> panel_;
};

// The player's profile: account, points, trucks and messages.
class ProfileMenu final : public UXMLDialog {
public:
    enum class Tab { Profile, Social, Inventory, Replays, Inbox };

    static ProfileMenu& Open(Tab = Tab::Profile);
    void SelectTab(Tab);
    static bool ReplaysTabOpen();

    void OnUpdate() override;
    static void Describe(engine::Type<ProfileMenu>&);

private:
    struct TabDef;
    static const TabDef kTabs[];

    int PanelSortingOrder() const override { return 30000; }
    std::span<const PadHint> PadHints() const override;
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    void OnWired() override;
    void OfferReplays();  // shows or hides the tab for replays, since the server can switch them off at any time

    Tab selected_ = Tab::Profile;
    std::array<ProfileMenuTab*, 5> tabs_{};
};

}  // namespace game
