#include "game/screens/social/profile_menu.h"

#include "engine/core/lifecycle.h"
#include "engine/input/input.h"
#include "engine/types/type.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/ui/menu_keys.h"
#include "game/online/backend/account.h"
#include "game/online/backend/connection.h"
#include "game/online/backend/home_server.h"
#include "game/replay/session/replay_session.h"
#include "game/screens/replay/library_dialog.h"
#include "game/screens/social/inbox_tab.h"
#include "game/screens/social/inventory_tab.h"
#include "game/screens/social/profile_tab.h"
#include "game/screens/social/social_tab.h"
#include "game/shell/services/game_config.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

// ---- A tab

void ProfileMenuTab::Wire(UXMLDialog& menu, doc::Ptr<doc::Element> panel) {
    menu_ = &menu;
    panel_ = std::move(panel);
    OnWired();
}

void ProfileMenuTab::OnClick(std::string_view button, std::function<void()> call) const {
    menu_->WireClickInternal(panel_->Find<doc::Button>(button),
                             [call = std::move(call)] { SoundManager::Play("TAP"), call(); });
}

std::function<void()> ProfileMenuTab::StepAside(std::function<void()> then) {
    menu_->Hide();  // the menu would keep the keys
    return [self = Ref(this), then = std::move(then)] {
        if (!self || self->menu_->IsClosing() || !Lifecycle::Playing()) return;
        self->menu_->Show();
        then();
    };
}
void ProfileMenuTab::SignIn(std::function<void()> then) {
    ParseAccountAPI::OpenLoginMenu({}, StepAside(std::move(then)), true);
}

void ProfileMenuTab::ShowGate(std::string_view element, bool shown) const {
    ShowElement(*panel_, element, shown);
    panel_->Find(element)->Class("is-offline", !ParseUtil::IsInitialized() && !HomeServer::IsReplaced());
}

Task<bool> ProfileMenuTab::HasAccount() {
    co_await ParseUtil::InitializeParse();
    if (!ParseUtil::IsInitialized()) co_return false;
    co_await NextFrame(Life());
    co_return co_await ParseAccountAPI::ValidateUserSessionAsync(UserValidationOptions::DisplaySpinner);
}

void ProfileMenuTab::Describe(Type<ProfileMenuTab>& t) { t.Name("ProfileMenuTab").Base<Behaviour>(); }

// The list of replays is a dialog of its own. It lies in this tab for as long as that is open.
class ReplaysTab final : public ProfileMenuTab {
public:
    void OnShown() override { ReplayLibraryDialog::OpenInProfile(); }
    static void Describe(Type<ReplaysTab>& t) { t.Name("ReplaysTab").Base<ProfileMenuTab>(); }
};

// ---- The dialog

struct ProfileMenu::TabDef {
    const char *button, *panel;
    ProfileMenuTab& (*make)(SceneObject&);
};

template <class T> static ProfileMenuTab& Make(SceneObject& dialog) { return dialog.Add<T>(); }

const ProfileMenu::TabDef ProfileMenu::kTabs[] = {
    // in the order of Tab
    {"tab-profile", "panel-profile", &Make<ProfileTab>},
    {"tab-social", "panel-social", &Make<SocialTab>},
    {"tab-inventory", "panel-inventory", &Make<InventoryTab>},
    {"tab-replays", "panel-replays", &Make<ReplaysTab>},
    {"tab-inbox", "panel-inbox", &Make<InboxTab>},
};

ProfileMenu& ProfileMenu::Open(Tab tab) {
    bool created = false;
    ProfileMenu& menu = Spawn<ProfileMenu>(&created);
    menu.selected_ = tab;
    if (!created && menu.IsWired()) {
        menu.Show();
        menu.SelectTab(tab);
    }
    return menu;
}

doc::PanelSettings* ProfileMenu::CreatePanelSettings() { return &FrontEndPanel(PanelSortingOrder()); }

bool ProfileMenu::WireUI(doc::Element& root) {
    if (!root.Find("dialog")) return false;
    LocalizeTree(root);
    WireClick(root.Find<doc::Button>("close-btn"), [this] { SoundManager::Play("TAP"), Close(); });
    for (std::size_t i = 0; i < tabs_.size(); ++i) {
        WireClick(root.Find<doc::Button>(kTabs[i].button), [this, i] { SoundManager::Play("TAP"), SelectTab(Tab(i)); });
        tabs_[i] = &kTabs[i].make(GetObject());
        tabs_[i]->Wire(*this, root.Find(kTabs[i].panel));
    }
    OfferReplays();
    const auto changes = std::make_shared<Subscription>(GameConfig::OnFeaturesChanged.Add([this] { OfferReplays(); }));
    TrackUnwire([changes] { changes->End(); });
    return true;
}

void ProfileMenu::OfferReplays() {
    const bool offered = ReplaySession::Enabled();
    ShowElement(*Root(), "tab-replays", offered);
    if (!offered && selected_ == Tab::Replays) SelectTab(Tab::Profile);
}

void ProfileMenu::OnWired() {
    UXMLDialog::OnWired();
    SelectTab(selected_);
    FindElement(kTabs[int(selected_)].button)->Focus();
}

void ProfileMenu::SelectTab(Tab tab) {
    selected_ = tab;
    for (std::size_t i = 0; i < tabs_.size(); ++i) {
        FindElement(kTabs[i].button)->Class("profile-tab-active", Tab(i) == tab);
        ShowElement(*Root(), kTabs[i].panel, Tab(i) == tab);
    }
    tabs_[std::size_t(tab)]->OnShown();
}

bool ProfileMenu::ReplaysTabOpen() {
    const ProfileMenu* const menu = FindOpen<ProfileMenu>();
    return menu && menu->selected_ == Tab::Replays;
}

std::span<const PadHint> ProfileMenu::PadHints() const {
    static constexpr PadHint kHints[] = {{"LB / RB", "Change tab"}, kPadNavigates, kPadSelects, kPadGoesBack};
    return kHints;
}

void ProfileMenu::OnUpdate() {
    UXMLDialog::OnUpdate();
    const bool isFree = TopModal() == this || (ReplaysTabOpen() && dynamic_cast<ReplayLibraryDialog*>(TopModal()));
    if (!IsWired() || IsClosing() || !isFree) return;
    const int turn = int(Input::Pressed(Key::PadRightShoulder)) - int(Input::Pressed(Key::PadLeftShoulder));
    if (!turn) return;
    const int count = int(tabs_.size());
    int next = int(selected_);
    const int onwards = Root()->Has("from-right") ? -1 : 1;  // the direction in which the next tab lies
    do next = (next + turn * onwards + count) % count;
    while (FindElement(kTabs[next].button)->Has("hidden"));
    SelectTab(Tab(next));
    FindElement(kTabs[int(selected_)].button)->Focus();
}

void ProfileMenu::Describe(Type<ProfileMenu>& t) { t.Name("ProfileMenu").Base<UXMLDialog>(); }

}  // namespace game
