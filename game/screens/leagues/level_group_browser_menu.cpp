#include "game/screens/leagues/level_group_browser_menu.h"

#include <algorithm>
#include <cctype>
#include <ranges>

#include "engine/core/lifecycle.h"
#include "engine/types/type.h"
#include "engine/ui/doc/scroll_view.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/trim.h"
#include "game/framework/util/words.h"
#include "game/online/backend/account.h"
#include "game/online/levels/store_calls.h"
#include "game/screens/leagues/level_group_detail_menu.h"
#include "game/screens/popups/league_podiums.h"

using namespace engine;

namespace game {

struct LevelGroupBrowserMenu::Tab {
    const char* name;
    LanguageKey caption, whenEmpty;
    bool needsUser;
    std::shared_ptr<LevelGroupQuery> (*query)();
    LanguageKey hint = KeyText("To found one, open the level editor and choose \"My leagues...\"");  // shown below whenEmpty
};

namespace {

constexpr int kPageSize = 20, kTypingPauseMs = 400, kCountdownMs = 30'000, kNewsMs = 8000;
constexpr std::size_t kCodeLength = 4;
constexpr float kNear = 400;             // panel units below the view
constexpr int kRising = 1, kActive = 4;  // numbers of tabs in the list for players

template <class Query> std::shared_ptr<LevelGroupQuery> Make() { return std::make_shared<Query>(); }

struct Remembered {
    int tab = -1;
    std::string search;
};
using Memory = std::map<LevelGroupBrowserMenu::BrowseMode, Remembered>;
Memory& LastShown() {
    static Memory memory;
    static const Subscription in = ParseAccountAPI::OnLogin.Add([] { memory.clear(); }),
                              out = ParseAccountAPI::OnLogout.Add([] { memory.clear(); });
    return memory;
}

std::string SanitizeCode(const std::string& typed) {
    std::string code;
    for (const char sign : InCapitals(typed))
        if (std::isalnum(static_cast<unsigned char>(sign)) && code.size() < kCodeLength) code += sign;
    return code;
}

}  // namespace

std::span<const LevelGroupBrowserMenu::Tab> LevelGroupBrowserMenu::Tabs(BrowseMode mode) {
    const auto none = [](const char* key, const char* text) { return LanguageKey(key, text); };
    static const Tab play[] = {
        {"featured", {"FEATURED"}, none("league_none", "NO LEAGUES"), false, Make<FeaturedLevelGroupsQuery>},
        {"rising", {"RISING"}, none("league_none", "NO LEAGUES"), false, Make<RisingLevelGroupsQuery>},
        {"most-played", {"MOST PLAYED"}, none("league_none", "NO LEAGUES"), false, Make<MostPlayedLevelGroupsQuery>},
        {"favorites",
         {"FAVORITES"},
         none("league_none", "NO LEAGUES"),
         true,
         Make<FavoriteLevelGroupsQuery>,
         {"league_hint_favorite", "Open a league and press its star: then it stays here."}},
        {"active",
         {"ACTIVE"},
         none("league_none_active", "NO ACTIVE LEAGUES"),
         true,
         Make<ActiveLevelGroupsQuery>,
         {"league_hint_active", "Leagues in which you have driven stand here until they end."}},
        {"completed",
         {"COMPLETED"},
         none("league_none_completed", "NO COMPLETED LEAGUES"),
         true,
         Make<CompletedLevelGroupsQuery>,
         {"league_hint_completed", "Leagues in which you have driven stand here once they have ended."}},
        {"private", {"PRIVATE"}, none("league_none_private", "NO PRIVATE LEAGUES"), true, Make<PrivateLevelGroupsQuery>}};
    static const Tab edit[] = {
        {"all", {"ALL"}, none("league_none", "NO LEAGUES"), false, Make<AllLevelGroupsQuery>},
        {"public", {"PUBLIC"}, none("league_none", "NO LEAGUES"), false, Make<PublicLevelGroupsQuery>},
        {"private", {"PRIVATE"}, none("league_none_private", "NO PRIVATE LEAGUES"), false, Make<PrivateLevelGroupsQuery>}};
    return mode == BrowseMode::EDITOR ? std::span<const Tab>(edit) : std::span<const Tab>(play);
}

LevelGroupBrowserMenu& LevelGroupBrowserMenu::Open(BrowseMode mode) {
    auto& menu = Spawn<LevelGroupBrowserMenu>();
    menu.browseMode_ = mode;
    return menu;
}

void LevelGroupBrowserMenu::ReopenPendingLeague() {
    if (auto draft = std::exchange(LevelGroupDetailMenu::pendingDraft, nullptr))
        LevelGroupDetailMenu::Open(draft->league, true).TakeDraft(*draft);
    else if (pendingLeague) Create();
}

void LevelGroupBrowserMenu::Fill() {
    const bool edits = browseMode_ == BrowseMode::EDITOR;
    Write("title", edits ? LanguageKey("league_own_title", "MY LEAGUES") : LanguageKey("LEAGUES"));
    ShowPart("join-private-btn", !edits);
    OnClick("back-btn", [this] { Close(); });
    OnClick("join-private-btn", [this] { AskForCode(); });
    OnClick("retry", [this] { ResetAndReload(); });
    Remembered& last = LastShown()[browseMode_];
    Part<doc::TextField>("league-search").SetQuietly(last.search);
    WireValueChanged<std::string>(FindElement("league-search"), [this](doc::Changed<std::string>& change) {
        LastShown()[browseMode_].search = change.now;
        typingPause_.Stop();
        typingPause_ = Root()->After(kTypingPauseMs, [this] { ResetAndReload(); });
    });
    Root()->Every(kCountdownMs, [this] { std::ranges::for_each(cards_, &LevelGroupCardView::RefreshTimer); }, kCountdownMs);
    Root()->Every(
        kNewsMs,
        [this] {
            if (!IsGone() && State() == VisualState::Shown && query_ && !failed_ && loading_.Done()) loading_ = FetchNews();
        },
        kNewsMs);
    TrackUnwire([this] { typingPause_.Stop(), loading_.Stop(), busy_.Stop(), cards_.clear(); });
    AddTabs();
    const bool canStay = last.tab >= 0 && (!Tabs(browseMode_)[std::size_t(last.tab)].needsUser || ParseAccountAPI::User());
    isGuess_ = !canStay && !edits && GamePopups::HasUnendedLeagueRun();
    tab_ = canStay ? last.tab : edits ? 0 : isGuess_ ? kActive : kRising;
    Part("tabs").Children()[std::size_t(tab_)]->Focus();
    ResetAndReload();
    if (auto league = std::exchange(pendingLeague, nullptr)) OpenLeague(std::move(league));
}

void LevelGroupBrowserMenu::OnShow() {
    if (std::exchange(stale_, false)) ResetAndReload();
}

void LevelGroupBrowserMenu::AddTabs() {
    for (int position = 0; const Tab& tab : Tabs(browseMode_)) {
        const auto button = Part("tabs").AddNew<doc::Button>(Language::GetTranslation(tab.caption));
        button->SetName("tab-" + std::string(tab.name));
        button->Class("tab");
        OnClick(button->Name(), [this, own = position++] { StartRoutine(ChooseTab(own)); });
    }
}

Task<> LevelGroupBrowserMenu::ChooseTab(int position) {
    if (position == tab_) co_return;
    if (Tabs(browseMode_)[std::size_t(position)].needsUser)
        if (const bool signedIn = co_await SignIn(); !signedIn) co_return;
    isGuess_ = false;
    tab_ = LastShown()[browseMode_].tab = position;
    ResetAndReload();
}

// ---- The list

void LevelGroupBrowserMenu::ResetAndReload() {
    loading_.Stop();
    BeginList();
}

void LevelGroupBrowserMenu::BeginList() {
    cards_.clear();
    auto& list = Part<doc::ScrollView>("league-list");
    list.Clear();
    list.ScrollTo({});
    for (const auto& button : Part("tabs").Children()) button->Class("chosen", button->Index() == tab_);
    if (browseMode_ == BrowseMode::EDITOR) {
        doc::Button& create = *list.AddNew<doc::Button>();
        create.SetClasses("ui-button card league add-new");
        create.clicked.Add([this] { OpenLeague(nullptr); }).Forget();
        AddBox(create, "icon icon--plus");
        AddLabel(create, Language::GetTranslation({"league_new", "New League"}), "name");
    }
    query_ = Tabs(browseMode_)[std::size_t(tab_)].query();
    query_->searchFilter = Trim(LastShown()[browseMode_].search);
    query_->forEdit = browseMode_ == BrowseMode::EDITOR;
    // Leagues in progress have a tab to themselves
    query_->excludeInProgress = browseMode_ == BrowseMode::COMMUNITYPLAY && tab_ < kActive;
    cursor_ = PageToken::Start();
    failed_ = false;
    Write("note", {"LOADING..."});
    ShowPart("state", true), ShowPart("retry", false), ShowPart("hint", false);
}

void LevelGroupBrowserMenu::OnUpdate() {
    StoreDialog::OnUpdate();
    if (IsGone() || !query_ || failed_ || cursor_.IsEnd() || !loading_.Done()) return;
    const Rect view = Part("league-list").World();
    if (cards_.empty() || cards_.back().Element().World().y < view.y + view.height + kNear) loading_ = FetchPage();
}

Task<> LevelGroupBrowserMenu::FetchPage() {
    const auto page = co_await query_->Q(cursor_, kPageSize);
    failed_ = !page.Success();
    if (failed_) co_return SayEmpty(true);
    for (const auto& league : page.Value().data | std::views::take(kPageSize)) CreateCard(league);
    cursor_ = page.Value().next;
    if (std::exchange(isGuess_, false) && cards_.empty() && query_->searchFilter.empty()) {
        tab_ = kRising;
        co_return BeginList();
    }
    SayEmpty(false);
}

// Puts leagues that others have made since the list was opened at its top. Nothing else moves.
Task<> LevelGroupBrowserMenu::FetchNews() {
    const auto page = co_await query_->Q(PageToken::Start(), kPageSize);
    if (!page.Success()) co_return;
    auto& list = Part<doc::ScrollView>("league-list");
    int place = int(list.Children().size() - cards_.size());
    for (const auto& league : page.Value().data | std::views::take(kPageSize)) {
        if (std::ranges::count(cards_, league->Id(), &LevelGroupCardView::Id)) continue;
        CreateCard(league, true);
        list.Insert(place++, list.Children().back());
    }
    SayEmpty(false);
}

void LevelGroupBrowserMenu::SayEmpty(bool failed) {
    ShowPart("state", cards_.empty() && (failed || browseMode_ != BrowseMode::EDITOR));
    ShowPart("retry", failed);
    Write("note", failed ? LanguageKey("league_list_load_failed", "Unable to load leagues. Please try again later.")
                         : Tabs(browseMode_)[std::size_t(tab_)].whenEmpty);
    Write("hint", Tabs(browseMode_)[std::size_t(tab_)].hint);
    ShowPart("hint", !failed && query_->searchFilter.empty());
}

void LevelGroupBrowserMenu::CreateCard(std::shared_ptr<LevelGroup> league, bool isNews) {
    using enum LevelGroupCardView::Kind;
    const bool completed = dynamic_cast<CompletedLevelGroupsQuery*>(query_.get());
    const auto kind = browseMode_ == BrowseMode::EDITOR ? ToEdit : completed ? Completed : ToPlay;
    doc::Element& list = Part("league-list");
    auto& card = isNews ? cards_.emplace_front(list, league, kind) : cards_.emplace_back(list, league, kind);
    if (!completed) card.Element().clicked.Add([this, league] { OpenLeague(league); }).Forget();
}

void LevelGroupBrowserMenu::OpenLeague(std::shared_ptr<LevelGroup> league) {
    stale_ = true;
    StepAsideFor(LevelGroupDetailMenu::Open(std::move(league), browseMode_ == BrowseMode::EDITOR));
}

// ---- Private leagues

void LevelGroupBrowserMenu::AskForCode(std::string before) {
    auto dialog =
        TextInputDialogBuilder::Create([](const std::string& typed) { return SanitizeCode(typed).size() == kCodeLength; },
                                       {"league_join_code", "The code of the league, with four letters or digits:"});
    dialog.Input().text = std::move(before);
    dialog.Input().sanitizer = &SanitizeCode;
    dialog.Input().showPasteButton = true;
    dialog
        .WithEnterCallback([self = Ref(this)](const std::string& typed) {
            if (self) self->busy_ = self->OpenByInviteCode(SanitizeCode(typed));
        })
        .Build();
}

Task<> LevelGroupBrowserMenu::OpenByInviteCode(std::string code) {
    const ScopedSpinner spinner({"LOADING..."});
    const auto found = co_await CallWithin(kSlowCallSeconds, "GetLevelGroup_v3", {{"inviteCode", code}, {"forEdit", false}});
    const std::string id = found.Value()["levelGroupId"].Text();
    if (id.empty())
        co_return DialogUtil::ShowInfoDialog(found.Success()
                                                 ? LanguageKey("league_join_code_not_found", "NO LEAGUE WITH THAT CODE")
                                                 : LanguageKey("NO INTERNET"),
                                             [self = Ref(this), code] {
                                                 if (self && !self->IsGone())
                                                     // asks again, since the code may have been mistyped
                                                     self->AskForCode(code);
                                             });
    // fetched anew, since the league is in the player's lists from now on
    LevelGroupLeaderboards::ClearLevelGroupListCache();
    OpenLeague(LevelGroupDetailMenu::Known(id, found.Value()["displayName"].Text()));
}

void LevelGroupBrowserMenu::Describe(Type<LevelGroupBrowserMenu>& t) { t.Name("LevelGroupBrowserMenu").Base<StoreDialog>(); }

}  // namespace game
