#include "game/screens/levels/leaderboards/level_leaderboard_manager.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/types/type.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/words.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/online/backend/account.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/session/replay_session.h"
#include "game/screens/levels/leaderboards/season_labels.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/go_to.h"

using namespace engine;

namespace game {
namespace {

constexpr int kItemCount = 50, kMaxPastSeasons = 100;
const LanguageKey kNotLoaded{"lb_load_failed", "The leaderboard could not be loaded."};

std::vector<std::string> ModesWithBoards(const PublishedLevel& level) {
    std::vector<std::string> tags;
    for (const auto& [tag, players] : level.GameModeData())
        if (!BoardOfMode(tag).empty()) tags.push_back(tag);
    return tags;
}

}  // namespace

LevelLeaderboardManager& LevelLeaderboardManager::Open(std::shared_ptr<PublishedLevel> level, std::string gamemodeTag) {
    bool created = false;
    auto& dialog = Spawn<LevelLeaderboardManager>(&created);
    if (!created) return dialog;
    if (const auto modes = ModesWithBoards(*level); BoardOfMode(gamemodeTag).empty() && !modes.empty())
        gamemodeTag = modes.front();
    dialog.gamemode_ = std::move(gamemodeTag);
    dialog.season_ = RolloverSettings::FromLevel(*level);
    dialog.level_ = std::move(level);
    return dialog;
}

void LevelLeaderboardManager::Fill() {
    WriteRaw("level-name", level_->Name());
    list_.emplace(*Root());
    if (ReplaySession::Enabled())
        list_->watch = [this](const BoardRow& row) {
            if (loadingReplay_.Done()) loadingReplay_ = WatchReplayAsync(row);
        };
    AddModeTabs(Part("modes"));
    WireValueChanged<std::string>(FindElement("seasons"),
                                  [this](auto&) { SelectBoard(Part<doc::Dropdown>("seasons").Index()); });
    settings_ = std::make_shared<LevelSettingsTab>(*Root(), level_, [this](const auto& season) { ApplySeason(season); });
    OnClick("make-seasonal", [this] { settings_->MakeSeasonal(); });
    WireValueChanged<std::string>(FindElement("cadence"), [this](auto&) { settings_->RequestCadence(); });
    WireValueChanged<bool>(FindElement("worst-first"), [this](auto&) { OnDataChanged(); });
    OnClick("close-btn", [this] { Close(); });
    Part("close-btn").Focus();
    RenderSeasonBar();
    SetGamemode(gamemode_);
    if (season_.periodStartUtc) listingSeasons_ = LoadPastSeasons();
}

void LevelLeaderboardManager::OnUnwire() {
    fetching_.Stop(), listingSeasons_.Stop(), loadingReplay_.Stop();
    list_.reset(), settings_.reset();
    UXMLDialog::OnUnwire();
}

// ---- Which board

void LevelLeaderboardManager::AddModeTabs(doc::Element& tabs) {
    for (const std::string& tag : ModesWithBoards(*level_)) {
        const auto tab = tabs.AddNew<doc::Button>(Language::GetTranslation(GameModeData::NameIn(*level_, tag)));
        tab->SetName("mode-" + tag);
        OnClick(tab->Name(), [this, tag] { SetGamemode(tag); });
    }
}

void LevelLeaderboardManager::SetGamemode(std::string tag) {
    gamemode_ = std::move(tag);
    for (const auto& tab : FindElement("modes")->Children()) tab->Class("primary", tab->Name() == "mode-" + gamemode_);
    OnDataChanged();
}

void LevelLeaderboardManager::SelectBoard(int index) {
    showLive_ = index == 0;
    shownPeriodStart_.reset();
    if (index >= 1 && index <= std::ssize(pastSeasons_)) shownPeriodStart_ = pastSeasons_[index - 1].startUtc;
    OnDataChanged();
}

void LevelLeaderboardManager::ApplySeason(const RolloverSettings& season) {
    season_ = season;
    pastSeasons_.clear();  // to be asked for again, since the season that just ended is among them now
    SelectBoard(0);
    RenderSeasonBar();
    listingSeasons_ = LoadPastSeasons();
}

void LevelLeaderboardManager::RenderSeasonBar() {
    const std::vector<std::string> labels = SeasonLabels(season_, pastSeasons_);
    WriteText(*Root(), "season-status", SeasonStatus(season_));
    ShowElement(*Root(), "seasons", !labels.empty());
    if (labels.empty()) return;
    doc::Dropdown& chooser = Part<doc::Dropdown>("seasons");
    chooser.SetChoices(labels);
    chooser.SetQuietly(showLive_ ? labels.front() : labels.back());  // no past season can have been chosen yet
}

Task<> LevelLeaderboardManager::LoadPastSeasons() {
    const auto history = co_await Leaderboards::GetLevelLeaderboardPeriods(level_->Id(), 0, kMaxPastSeasons, Life());
    if (!history.Success()) co_return;
    pastSeasons_ = history.Value().periods;
    RenderSeasonBar();
}

// ---- Its rows

void LevelLeaderboardManager::OnDataChanged() {
    fetching_.Stop();
    UpdateUserDataPanel(nullptr);
    const std::string board = BoardOfMode(gamemode_);
    if (!HasBackend()) return list_->Say(LeaderboardList::kNoConnection);
    if (level_->Id().empty()) return list_->Say({"lb_local_level", "Only published levels have a leaderboard."});
    if (board.empty()) return list_->Say({"lb_no_scores", "This level keeps no scores."});
    list_->Say({"PLEASE WAIT..."});
    fetching_ = showLive_ ? FetchLive(board) : FetchPeriod(board, shownPeriodStart_);
}

Task<> LevelLeaderboardManager::FetchLive(std::string board) {
    const auto page =
        co_await Leaderboards::GetAllByLevel(level_->Id(), 0, kItemCount, board, CloudFuncOptions::ErrorPopupLocalCache);
    if (!page.Success()) co_return list_->Say(kNotLoaded);
    ShowRows(RowsOf(page.Value()), board);
    for (const Leaderboards::Held& entry : page.Value())
        if (entry && RowOf(*entry).isUser) co_return UpdateUserDataPanel(entry);
    UpdateUserDataPanel(co_await Leaderboards::GetLevelUserLeaderboardData(level_->Id(), board));
}

Task<> LevelLeaderboardManager::FetchPeriod(std::string board, std::optional<DateTime> start) {
    const auto period = co_await Leaderboards::GetLevelPeriodLeaderboardData(level_->Id(), start, board, 0, kItemCount);
    if (!period.Success()) {
        list_->Say(kNotLoaded);
        co_return DialogUtil::ShowReportableError(
            {"lb_history_load_failed", "Couldn't load past leaderboards. Please try again."}, period.Typeless(),
            fmt::format("GetLevelPeriodLeaderboardData level={} periodStart={} mode={}", level_->Id(),
                        start ? FormatDate(*start, "o") : "all-time", board));
    }
    if (period.Value().gameMode != board) co_return list_->Show({}, board);
    ShowRows(RowsOf(period.Value().rows), board);
    UpdateUserDataPanel(period.Value().user);
}

void LevelLeaderboardManager::ShowRows(BoardRows rows, std::string_view board) {
    if (Part<doc::Toggle>("worst-first").Value()) std::ranges::reverse(rows);
    list_->Show(rows, board);
}

void LevelLeaderboardManager::UpdateUserDataPanel(const Leaderboards::Held& entry) {
    doc::Element& panel = *FindElement("own");
    const int rank = entry ? entry->Rank() : -1;
    LevelLeaderboardUIItem::MarkPlace(panel, rank);
    WriteText(panel, "username",
              ParseAccountAPI::User() ? EscapeRichText(ParseAccountAPI::Username())
                                      : Language::GetTranslation({"guest_username", "Guest"}));
    WriteText(panel, "score", rank < 1 ? "-----" : entry->DisplayScore());
    WriteText(panel, "placement", rank < 1 ? Language::GetTranslation({"lb_no_rank", "N/A"}) : ToLocalizedOrdinal(rank));
}

Task<> LevelLeaderboardManager::WatchReplayAsync(BoardRow row) {
    const ScopedSpinner spinner({"lb_replay_loading", "Loading replay..."});
    const auto replay = co_await ReplayLibrary::DownloadAsync(row.replayUrl, row.name);
    if (!replay.Success())
        co_return DialogUtil::ShowReportableError(
            {"replay_fetch_failed", "Couldn't download that replay."}, replay.Typeless(),
            fmt::format("Leaderboard replay level={} mode={} url={}", level_->Id(), gamemode_, row.replayUrl));
    Close();
    GoTo::Replay(replay.Value());
}

void LevelLeaderboardManager::Describe(Type<LevelLeaderboardManager>& t) {
    t.Name("KRB.OnlineLevelStore.LevelLeaderboardManager").Base<StoreDialog>();
}

}  // namespace game
