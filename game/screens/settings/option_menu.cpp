#include "game/screens/settings/option_menu.h"

#include "engine/assets/preferences.h"
#include "engine/input/input.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "game/framework/core/taken_actions.h"
#include "game/framework/localization/language.h"
#include "game/framework/platform/krb_analytics.h"
#include "game/framework/ui/disable_legacy_ui.h"
#include "game/framework/ui/pastimes.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/screens/settings/bug_reports.h"
#include "game/screens/settings/info_menu.h"
#include "game/screens/settings/option_tabs.h"
#include "game/screens/settings/parental_lock.h"
#include "game/shell/pause_menu.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr const char* kArea = "settings";

struct UIOptionMenu::Tab {
    ActiveOptions group;
    const char* button;  // its name in the document, where the buttons are in this order
    std::unique_ptr<UIOptionTab> (*make)();
};

template <class T> static std::unique_ptr<UIOptionTab> Make() { return std::make_unique<T>(); }

const UIOptionMenu::Tab UIOptionMenu::kTabs[] = {
    {Gameplay, "gameplayToggle", &Make<UIOptionsGameplay>},
    {Controls, "controlsToggle", &Make<UIOptionControls>},
    {Audio, "audioToggle", &Make<UIOptionSound>},
    {Graphics, "graphicsToggle", &Make<UIOptionGraphics>},
    {Language, "languageToggle", &Make<UIOptionLanguage>},
    {Parental, "parentalToggle", &Make<UIOptionParental>},
    {SavedGames, "savedGamesToggle", &Make<UIOptionSavedGames>},
    {Credits, "creditsToggle", &Make<UICreditsRoll>},
    {Debug, "debugToggle", &Make<UIOptionDebug>},
};

// ---- Opening and closing

static const auto opensFromPause = UIPause::openOptions = [](std::function<void()> onHide) {
    constexpr auto kTogether =
        // shown in matches as well, so that players can report faults
        UIOptionMenu::ActiveOptions(UIOptionMenu::Multiplayer | UIOptionMenu::Debug);
    UIOptionMenu::Show(std::move(onHide), FusionSessionInfo::Current() ? kTogether : UIOptionMenu::Singleplayer);
};

void UIOptionMenu::Show(std::function<void()> onHide, ActiveOptions active) {
    bool created = false;
    auto& menu = Spawn<UIOptionMenu>(&created);
    if (created) {
        KrbAnalytics::EnterSubArea(kArea);
        Bug::TakeFeedbackScreenshot(720);  // taken now, since the screen may show why the player came here
    }
    menu.onHide_ = std::move(onHide);
    menu.active_ = active;
    menu.disableLegacyUiToken_ = DisableLegacyUI::DisableUI();
}

void UIOptionMenu::SetActiveMainContainer(bool shown) {
    if (auto* menu = FindOpen<UIOptionMenu>()) menu->Root()->Class("makes-room", !shown);
}

bool UIOptionMenu::WireUI(doc::Element& root) {
    if (!root.Find("tabs")) return false;
    offered_.clear();
    for (const Tab& each : kTabs) {
        ShowElement(root, each.button, active_ & each.group);
        if (!(active_ & each.group)) continue;
        WireClickable(root.Find(each.button), [this, index = offered_.size()] {
            SoundManager::Play("TAP");
            Choose(index);
        });
        offered_.push_back(&each);
    }
    WireClick(root.Find<doc::Button>("options_back"), [this] {
        SoundManager::Play("TAP");
        Close();
    });
    FocusFollowsMouse(root);
    return true;
}

void UIOptionMenu::OnWired() {
    UXMLDialog::OnWired();
    Pastimes::Add(*this);
    if (!offered_.empty()) Choose(0);
}

void UIOptionMenu::OnUnwire() {
    UXMLDialog::OnUnwire();
    KrbAnalytics::ExitSubArea(kArea);
    Bug::ClearFeedbackScreenshot();
    tab_.reset();
    Preferences::Save();
    disableLegacyUiToken_.Dispose();
    if (const auto then = std::exchange(onHide_, nullptr)) then();
}

// ---- Tabs

void UIOptionMenu::Choose(std::size_t index) {
    if (tab_ && index == chosen_) return;
    chosen_ = index;
    tab_.reset();  // stored first, since the next tab may read it
    tab_ = offered_[chosen_]->make();
    for (const Tab* each : offered_) Root()->Find(each->button)->Class("is-selected", each == offered_[chosen_]);
    FillList();
    Root()->Find("tabs")->Focus();
}

void UIOptionMenu::StepTab(int direction) {
    if (offered_.empty()) return;
    SoundManager::Play("TAP");
    Choose((chosen_ + offered_.size() + std::size_t(direction)) % offered_.size());
}

void UIOptionMenu::FillList() {
    shownLanguage_ = Language::CurrentLanguage();
    tab_->Fill(list_.emplace(Root()->Find("list")));
    list_->Refresh();
}

// ---- Keys

static int TabKeys() {
    const auto pressed = [](Key a, Key b) { return int(Input::Pressed(a) || Input::Pressed(b)); };
    return pressed(Key::E, Key::PadRightShoulder) - pressed(Key::Q, Key::PadLeftShoulder);
}

void UIOptionMenu::OnUpdate() {
    if (!IsWired() || !tab_) return;
    const TakenActions areOurs;
    doc::Element& root = *Root();
    ShowKeyHints(root);
    const MenuKeys::Step step = keys_.Read();
    if (TopModal() != this) return;
    if (shownLanguage_ != Language::CurrentLanguage()) FillList();
    if (TakeBackKey()) return;
    const int onwards = root.Has("from-right") ? -1 : 1;  // the direction in which the next tab lies
    if (const int turn = root.Find("tabs")->Focused() && step.right ? step.right : TabKeys()) StepTab(turn * onwards);
    else if (step.right) list_->Step(step.right);
    else if (step.down || !root.OnPanel()->Focused()) StepFocus(root, step.down);
}

void UIOptionMenu::Describe(Type<UIOptionMenu>& t) { t.Name("UIOptionMenu").Base<UXMLDialog>(); }

}  // namespace game
