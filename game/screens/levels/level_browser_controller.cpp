#include "game/screens/levels/level_browser_controller.h"

#include "engine/assets/preferences.h"
#include "engine/types/type.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/trim.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/online/backend/account.h"
#include "game/online/backend/connection.h"
#include "game/run/scripts/mod_system.h"
#include "game/screens/levels/level_details_display.h"
#include "game/screens/levels/multiselect_dropdown.h"

using namespace engine;

namespace game {
namespace {

using BrowseMode = LevelBrowserController::BrowseMode;
using enum BrowseMode;

constexpr int kTypingPauseMs = 400;
constexpr int kLeagueModes = LevelQuery::ALL & ~LevelQuery::FREEROAM;  // those with a result

// The choices of a filter, in the order of TimePeriod or SortType.
std::vector<std::string> ChoicesOf(LevelTab::Filter filter) {
    static const std::vector<LanguageKey> TimePeriodKeys = {
        {"filter_all_time", "All Time"},         {"filter_today", "Today"},           {"filter_one_week", "One Week"},
        {"filter_three_months", "Three Months"}, {"filter_six_months", "Six Months"}, {"filter_one_year", "One Year"}};
    static const std::vector<LanguageKey> SortTypeKeys = {
        {"sort_default", "Best First"}, {"sort_by_created", "Newest"}, {"sort_by_updated", "Last Updated"}};
    std::vector<std::string> texts;
    for (const LanguageKey& key : filter == LevelTab::Filter::Sort ? SortTypeKeys : TimePeriodKeys)
        texts.push_back(Language::GetTranslation(key));
    return texts;
}

// In the order of the bits of LevelQuery::GameMode.
std::vector<LanguageKey> GameModeOptions() {
    const auto nameOf = &GameModeData::NameOf;
    return {nameOf("FREEROAM"),
            nameOf("FREESTYLE"),
            nameOf("DRAGRACE"),
            nameOf("FLOORISLAVA"),
            {"gamemode_scripted", "Scripted"}};
}

LanguageKey TitleOf(BrowseMode mode) {
    if (mode == TEMPLATE) return {"Choose a template to start with", "Choose a template to start with"};
    return mode == LEVELEDITOR || mode == WORLD ? LanguageKey("lvl_my_levels", "My Levels")
                                                : LanguageKey("lvl_community", "Community Levels");
}

}  // namespace

LevelBrowserController& LevelBrowserController::Create(Selected chosen, LanguageKey action) {
    return Open(COMMUNITYPLAY, std::move(chosen), std::move(action));
}
LevelBrowserController& LevelBrowserController::CreateLevelEditorMenu(Selected chosen, LanguageKey action) {
    return Open(LEVELEDITOR, std::move(chosen), std::move(action));
}
LevelBrowserController& LevelBrowserController::CreateTemplatesMenu(Selected chosen) {
    return Open(TEMPLATE, std::move(chosen), {"lvl_use_template", "USE"});
}
LevelBrowserController& LevelBrowserController::CreateAddLevelMenu(Selected chosen) {
    return Open(ADDLEVEL, std::move(chosen), {"lvl_use_template", "USE"});
}

LevelBrowserController& LevelBrowserController::CreateWorldMenu(Selected chosen) {
    return Open(WORLD, std::move(chosen), {"lvl_use_template", "USE"});
}

LevelBrowserController& LevelBrowserController::CreateForScript(std::string objectId, std::string name, Selected chosen,
                                                                LanguageKey action) {
    auto& browser = Create(std::move(chosen), std::move(action));
    browser.scriptId_ = std::move(objectId);
    browser.scriptName_ = std::move(name);
    browser.hasOwnFilters_ = true;
    return browser;
}

LevelBrowserController& LevelBrowserController::CreateForMode(LevelQuery::GameMode mode, Selected chosen,
                                                              LanguageKey action) {
    auto& browser = Create(std::move(chosen), std::move(action));
    browser.usualModes_ = browser.ownFilters_.gameModes = mode;
    browser.hasOwnFilters_ = true;
    return browser;
}

LevelBrowserController::Filters& LevelBrowserController::LastFilters(BrowseMode mode) {
    static std::map<BrowseMode, Filters> byMode{{ADDLEVEL, {.search = {}, .gameModes = kLeagueModes}}};
    return byMode[mode];
}

LevelBrowserController& LevelBrowserController::Open(BrowseMode mode, Selected chosen, LanguageKey action) {
    ParseUtil::InitializeParse().Forget();
    auto& browser = Spawn<LevelBrowserController>();
    browser.browseMode_ = mode;
    browser.selectionCallback_ = std::move(chosen);
    browser.action_ = std::move(action);
    if (mode == ADDLEVEL) browser.usualModes_ = kLeagueModes;
    return browser;
}

void LevelBrowserController::Fill() {
    filters_ = hasOwnFilters_ ? &ownFilters_ : &LastFilters(browseMode_);
    scriptId_.empty() ? Write("title", TitleOf(browseMode_)) : WriteRaw("title", scriptName_);
    browser_.emplace(Root(), LanguageKey::None,  // ResetQuery says it
                     [this](Content level) { OnPreviewContent(std::dynamic_pointer_cast<PublishedLevel>(level)); });
    TrackUnwire([this] { browser_.reset(), typingPause_.Stop(); });
    OnClick("close-browser", [this] { Close(); });
    AddTabs();
    AddFilters();
    const int last = scriptId_.empty() ? Tabs().Remembered() : 0;
    OpenTab(Offers(Tabs().tabs[std::size_t(last)]) ? last : Tabs().fallback);
    ShowPart("tabs", scriptId_.empty());
    (scriptId_.empty() ? *Part("tabs").Children()[std::size_t(tab_)] : Part("filter")).Focus();
}

void LevelBrowserController::OnUpdate() {
    StoreDialog::OnUpdate();
    if (IsGone() || !browser_ || State() != VisualState::Shown) return;
    browser_->Update();
}

bool LevelBrowserController::OnBackRequested() {
    gameModeDropdown_->IsOpen() ? gameModeDropdown_->SetOpen(false) : Close();
    return true;
}

// ---- Tabs and filters

const LevelTabGroup& LevelBrowserController::Tabs() const {
    return browseMode_ == WORLD         ? WorldTabs()
           : browseMode_ == LEVELEDITOR ? EditorTabs()
           : browseMode_ == TEMPLATE    ? TemplateTabs()
                                        : PlayTabs();
}

// A list of levels to add has none that lie only on this computer, since nobody else could drive them.
bool LevelBrowserController::Offers(const LevelTab& tab) const {
    return browseMode_ == ADDLEVEL
               ? tab.name != "Local"
               : tab.audience != LevelTab::For::Administrators || ParseAccountAPI::UserHasAdminPrivileges();
}

void LevelBrowserController::AddTabs() {
    for (int position = 0; const LevelTab& tab : Tabs().tabs) {
        const auto button = Part("tabs").AddNew<doc::Button>(Language::GetTranslation(tab.caption));
        button->SetName("tab-" + std::string(tab.name));
        button->Class("tab");
        button->Class("hidden", !Offers(tab));
        OnClick(button->Name(), [this, own = position++] { StartRoutine(ChooseTab(own)); });
    }
}

void LevelBrowserController::AddFilters() {
    Filters& filters = *filters_;
    Part<doc::TextField>("search").SetQuietly(filters.search);
    WireValueChanged<std::string>(FindElement("search"), [this, &filters](doc::Changed<std::string>& change) {
        filters.search = change.now;
        typingPause_.Stop();
        typingPause_ = Root()->After(kTypingPauseMs, [this] { ResetQuery(); });
    });
    WireValueChanged<std::string>(FindElement("filter"), [this](doc::Changed<std::string>&) {
        SetFilterDropdownValue(Part<doc::Dropdown>("filter").Index());
    });
    gameModeDropdown_ =
        Part("mode-filter").AddNew<MultiselectDropdown>(GameModeOptions(), filters.gameModes, [this, &filters](int modes) {
            filters.gameModes = modes;
            ResetQuery();
        });
    gameModeDropdown_->Class("hidden", browseMode_ == TEMPLATE);
    Part<doc::Toggle>("with-mods").SetQuietly(filters.withMods);
    ShowPart("with-mods", MayFilterMods());
    WireValueChanged<bool>(FindElement("with-mods"), [this, &filters](doc::Changed<bool>& change) {
        filters.withMods = change.now;
        ResetQuery();
    });
}

bool LevelBrowserController::MayFilterMods() const {
    return browseMode_ != TEMPLATE && scriptId_.empty() && ModSystem::Unlocked();
}

Task<> LevelBrowserController::ChooseTab(int position) {
    if (position == tab_) co_return;
    if (Tabs().tabs[std::size_t(position)].audience != LevelTab::For::Everybody)
        if (const bool signedIn = co_await SignIn(); !signedIn) co_return;
    if (scriptId_.empty()) Preferences::Set(Tabs().preference, position);
    OpenTab(position);
}

void LevelBrowserController::OpenTab(int position) {
    tab_ = position;
    sortType_ = AllLevelsQuery::SortType::Default;
    gameModeDropdown_->SetOpen(false);
    for (const auto& button : Part("tabs").Children()) button->Class("chosen", button->Index() == position);
    ShowPart("filters", Tab().filter != LevelTab::Filter::None);
    auto& dropdown = Part<doc::Dropdown>("filter");
    dropdown.SetChoices(ChoicesOf(Tab().filter));
    dropdown.SetQuietly(dropdown.Choices()[Tab().filter == LevelTab::Filter::Sort ? 0 : std::size_t(timePeriod_)]);
    ResetQuery();
}

void LevelBrowserController::SetFilterDropdownValue(int index) {
    if (index < 0) return;
    if (Tab().filter == LevelTab::Filter::Sort) sortType_ = AllLevelsQuery::SortType(index);
    else timePeriod_ = LevelQuery::TimePeriod(index);
    ResetQuery();
}

LanguageKey LevelBrowserController::WhenEmpty() const {
    const bool narrowed = !Trim(filters_->search).empty() || filters_->gameModes != usualModes_ ||
                          (MayFilterMods() && filters_->withMods) ||
                          (Tab().filter == LevelTab::Filter::Period && timePeriod_ != LevelQuery::TimePeriod::AllTime);
    if (Tab().filter != LevelTab::Filter::None && narrowed)
        return {"lvl_none_match", "No levels found. Change the search or the filters above."};
    if (Tab().name == "Favorites")
        return {"lvl_no_favorites", "No levels found. Open one and choose Favorite: then it stays here."};
    if (browseMode_ == TEMPLATE) return {"lvl_none_found", "No levels found."};
    return {"lvl_none_published", "No levels found. You build and publish yours in the level editor."};
}

void LevelBrowserController::ResetQuery() {
    const LevelTab::Query query = Tab().make(sortType_);
    if (auto* const levels = dynamic_cast<LevelQuery*>(query.get())) {
        levels->searchFilter = Trim(filters_->search);
        levels->gameModeFilter = filters_->gameModes;
        levels->scripts = MayFilterMods() && filters_->withMods ? LevelQuery::Mods : LevelQuery::Any;
        levels->communityScriptId = scriptId_;
        levels->period = timePeriod_;
        levels->wantsToUseUnpublishedData = browseMode_ == LEVELEDITOR || browseMode_ == WORLD;
        levels->useForTemplateOrPlay = browseMode_ == TEMPLATE;
    }
    browser_->whenEmpty = WhenEmpty();
    browser_->SetQuery(query);
    if (browseMode_ == LEVELEDITOR) browser_->AddNewCard([this] { StepAsideFor(CreateTemplatesMenu(ThenSelect())); });
}

// ---- Choosing

LevelBrowserController::Selected LevelBrowserController::ThenSelect() {
    return [self = Ref(this), chosen = selectionCallback_](HeldLevel level) {
        if (self) self->Close();
        if (chosen) chosen(std::move(level));
    };
}

void LevelBrowserController::OnPreviewContent(HeldLevel level) {
    gameModeDropdown_->SetOpen(false);
    if (level->Id().empty()) return ThenSelect()(std::move(level));  // a level of this machine has no details to show
    auto& details = LevelDetailsDisplay::Create(std::move(level), action_, selectionCallback_ ? ThenSelect() : Selected());
    details.opensOthers = browseMode_ == COMMUNITYPLAY || browseMode_ == ADDLEVEL;
    details.onChanged = [self = Ref(this)] {
        if (self) self->stale_ = true;
    };
    StepAsideFor(details);
}

void LevelBrowserController::OnShow() {
    if (std::exchange(stale_, false)) ResetQuery();
}

void LevelBrowserController::Describe(Type<LevelBrowserController>& t) {
    t.Name("KRB.OnlineLevelStore.LevelBrowserController").Base<StoreDialog>();
}

}  // namespace game
