#include "game/screens/leagues/level_group_browser.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/types/type.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/scroll_view.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/online/backend/account.h"
#include "game/online/levels/boards/leaderboards.h"
#include "game/online/levels/store_calls.h"
#include "game/screens/leagues/league_facts.h"
#include "game/screens/leagues/level_group_detail_menu.h"
#include "game/shell/go_to.h"

using namespace engine;

namespace game {
namespace {

using Language::GetTranslation;

constexpr int kLayoutMs = 32;  // milliseconds after which new tiles have been laid out
constexpr int kStars = 3;

struct Return {
    std::string league;
    LanguageKey displayName;
};
std::optional<Return> pending;

}  // namespace

std::string BestTimeText(int milliseconds) {
    if (milliseconds <= 0) return "-.--";
    const int minutes = milliseconds / 60000, seconds = milliseconds / 1000 % 60, hundredths = milliseconds % 1000 / 10;
    return minutes ? fmt::format("{}:{:02}.{:02}", minutes, seconds, hundredths)
                   : fmt::format("{}.{:02}", seconds, hundredths);
}

LevelGroupBrowser& LevelGroupBrowser::Create(std::string levelGroupId, LanguageKey displayName) {
    auto& browser = Spawn<LevelGroupBrowser>();
    browser.displayName_ = std::move(displayName);
    browser.league_ = std::make_shared<LevelGroup>();
    browser.league_->SetId(std::move(levelGroupId));
    return browser;
}

void LevelGroupBrowser::ReopenAfter(const LeagueRun& run) { pending = {run.league->Id(), run.courses}; }
bool LevelGroupBrowser::Reopen() {
    auto last = std::exchange(pending, std::nullopt);
    if (last) Create(std::move(last->league), std::move(last->displayName));
    return bool(last);
}

void LevelGroupBrowser::Fill() {
    Write("title", displayName_);
    OnClick("back-btn", [this] { Close(); });
    OnClick("edit-btn", [this] { Edit(); });
    OnClick("play-btn", [this] {
        if (busy_.Done()) busy_ = Play(currentLevelIndex_);
    });
    OnClick("skip-btn", [this] {
        if (busy_.Done()) busy_ = ClaimSkipReward();
    });
    TrackUnwire([this] { busy_.Stop(), events_.clear(); });
    for (const char* part : {"play-btn", "skip-btn", "edit-btn"}) ShowPart(part, false);
    busy_ = InitializeLevelBrowser();
}

void LevelGroupBrowser::OnShow() {
    if (std::exchange(wasEdited_, false)) busy_ = InitializeLevelBrowser();
}

// ---- The levels

Task<> LevelGroupBrowser::InitializeLevelBrowser() {
    if (co_await QueryLevels()) co_return ShowLevels();
    DialogUtil::ShowInfoDialog({"levels_load_failed", "Unable to load levels. Please try again later."});
    Close();
}

Task<bool> LevelGroupBrowser::QueryLevels() {
    const ScopedSpinner spinner({"LOADING..."});
    const auto found = co_await CallWithin(kSlowCallSeconds, "GetLevelGroup_v3", {{"levelGroupId", league_->Id()}});
    const auto progress = co_await Leaderboards::GetLevelGroupProgress(league_->Id());
    if (!found.Success() || !progress.Success() || found.Value()["levelGroupId"].Text().empty()) co_return false;
    const Parse::Map& record = found.Value();
    league_->neverResets = record["excludeFromRotation"].Bool();
    league_->rotationPeriodDays = GetInt(record["resetPeriodDays"]);
    league_->rotationAnchor = UtcFromMs(record["rotationAnchor"]);
    league_->mechanicalFailuresEnabled = record["mechanicalFailures"].Bool();
    league_->SetAsServer("displayName", record["displayName"]);
    league_->SetAsServer("excludeFromRotation", record["excludeFromRotation"]);
    league_->SetAsServer("rotationPeriodDays", record["resetPeriodDays"]);
    if (league_->rotationAnchor) league_->SetAsServer("rotationAnchor", *league_->rotationAnchor);
    events_.clear();
    for (LeagueRun::Event& event : LeagueRun::EventsOf(record))
        static_cast<LeagueRun::Event&>(events_.emplace_back()) = std::move(event);
    progress_ = progress.Value();
    currentLevelIndex_ = std::min(GetInt(record["currentLevelIndex"]), int(events_.size()));
    co_return true;
}

void LevelGroupBrowser::ShowLevels() {
    auto& grid = Part<doc::ScrollView>("levels");
    grid.Clear();
    for (int index = 0; index < int(events_.size()); index++) AddPreview(index);
    grid.After(kLayoutMs, [&grid] {
        const auto current = grid.Find({}, "chosen");  // null: all levels are cleared
        if (const auto marked = current ? current : grid.Find({}, "course")) grid.Reveal(*marked), marked->Focus();
    });
    int stars = 0;
    for (const auto& [level, reached] : progress_.metadata) stars += std::min(reached.ClearedCount(), kStars);
    WriteRaw("stars", fmt::format("{}/{}", stars, kStars * events_.size()));
    WriteRaw("season", LeagueCountdown::StateOf(*league_, true));
    ShowPart("play-btn", currentLevelIndex_ < int(events_.size()));
    ShowPart("edit-btn", ParseAccountAPI::UserHasAdminPrivileges());
    UpdateSkipState();
}

void LevelGroupBrowser::AddPreview(int index) {
    Event& event = events_[std::size_t(index)];
    const auto level = event.Level();
    if (!level) return;
    const bool isLocked = index > currentLevelIndex_, isCurrent = index == currentLevelIndex_;
    const auto tile = Part("levels").AddNew<doc::Button>();
    tile->SetName("level-" + std::to_string(index + 1));
    tile->SetClasses("ui-button card course");
    tile->Class("chosen", isCurrent);
    tile->Class("locked", isLocked);
    const auto image = tile->AddNew<doc::Image>();
    image->SetClasses("picture");
    image->picks = false;
    event.picture.Show(*image, level->GetImageSource(true, level->wantsToUseUnpublishedData));
    doc::Element& strip = AddBox(*tile, "strip");
    strip.picks = false;
    // these are the game's own courses, so their names have translations
    const LanguageKey name = LanguageKey::FromData(level->Name());
    AddLabel(strip, GetTranslation(LanguageKey::Format("{0}.  {1}", index + 1, name)), "name line");
    if (isLocked) AddLabel(*tile, GetTranslation({"LOCKED"}), "badge");
    else if (isCurrent) AddLabel(strip, GetTranslation(LanguageKey::FromData(level->Description())), "small");
    else AddProgress(strip, event);
    tile->Enable(!isLocked);
    tile->clicked
        .Add([this, index] {
            if (busy_.Done()) busy_ = Play(index);
        })
        .Forget();
}

void LevelGroupBrowser::AddProgress(doc::Element& strip, const Event& event) const {
    const auto found = progress_.metadata.find(Leaderboards::ProgressKey(event.Level()->Id(), event.place));
    const StarProgressData reached = found == progress_.metadata.end() ? StarProgressData() : found->second;
    doc::Element& row = AddBox(strip, "row spread");
    doc::Element& stars = AddBox(row, "row stars");
    for (int i = 0; i < kStars; i++) AddBox(stars, i < reached.ClearedCount() ? "star" : "star unlit");
    AddLabel(row, GetTranslation(LanguageKey("best_time", "BEST TIME: {0}").With(BestTimeText(reached.bestTime))), "small");
}

// ---- Playing

static Task<bool> AgreesToSignIn(Cancel token) {
    const LanguageKey why(
        "courses_need_account",
        "These courses need an account: it keeps your stars and best times, and each course that you finish "
        "opens the next one.\n\nIf you have none, you can make one now.");
    co_return co_await ConfirmDialogBuilder::Create(why)
            .WithConfirmKey({"SIGN IN", "SIGN IN"})
            .BuildAwaitResult(nullptr, token) == ConfirmDialogResult::Confirmed;
}

Task<> LevelGroupBrowser::Play(int index) {
    const bool isCurrent = index == currentLevelIndex_;
    const std::string before = ParseAccountAPI::Username();
    if (!ParseAccountAPI::User() && !co_await AgreesToSignIn(Life())) co_return;
    if (!co_await SignIn()) co_return;
    if (ParseAccountAPI::Username() != before) {  // the new account's progress in the league may be different
        if (!co_await QueryLevels()) co_return Close();
        ShowLevels();
        if (isCurrent) index = std::min(currentLevelIndex_, int(events_.size()) - 1);
    } else if (!isCurrent) {
        const auto answer = co_await ConfirmDialogBuilder::Create({"Do you want to play this level?"})
                                .WithConfirmKey({"PLAY"})
                                .WithDenyKey({"Cancel"})
                                .BuildAwaitResult(nullptr, Life());
        if (answer != ConfirmDialogResult::Confirmed) co_return;
    }
    ExecutePlayLevel(index);
}

void LevelGroupBrowser::ExecutePlayLevel(int index) {
    auto run = std::make_shared<LeagueRun>();
    run->league = league_;
    run->events.assign(events_.begin(), events_.end());
    run->index = index;
    run->unlocksNextLevel = index == currentLevelIndex_;
    run->courses = displayName_;
    GoTo::LeagueEvent(std::move(run));
}

// ---- Skipping

void LevelGroupBrowser::UpdateSkipState() {
    const int left = std::max(kSkips - progress_.skips, 0);
    const bool hasNext = currentLevelIndex_ + 1 < int(events_.size());
    ShowPart("skip-btn", hasNext && ParseAccountAPI::User() && !league_->neverResets);
    Write("skip-btn", LanguageKey("skip_count", "SKIP {0}").With(fmt::format("{}/{}", left, kSkips)));
    Part("skip-btn").Enable(left > 0);
}

Task<> LevelGroupBrowser::ClaimSkipReward() {
    const Event& event = events_.at(std::size_t(currentLevelIndex_));
    for (;;) {
        const auto skipped =
            co_await Leaderboards::IncrementLevelGroupProgress(league_->Id(), event.Level()->Id(), event.place);
        if (skipped.Success()) break;
        const bool again = co_await DialogUtil::ShowRetryDialog(
            {"unlock_level_retry", "Couldn't unlock the next level. If you discard, this skip won't count."});
        if (!again) co_return;
    }
    co_await InitializeLevelBrowser();
    DialogUtil::ShowInfoDialog({"NEW LEVEL UNLOCKED!"});
}

void LevelGroupBrowser::Edit() {
    wasEdited_ = true;
    StepAsideFor(LevelGroupDetailMenu::Open(league_, true));
}

void LevelGroupBrowser::Describe(Type<LevelGroupBrowser>& t) { t.Name("LevelGroupBrowser").Base<StoreDialog>(); }

}  // namespace game
