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

namespace KRB::OnlineLevelStore {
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
    dialog.m_gamemode = std::move(gamemodeTag);
    dialog.m_season = RolloverSettings::FromLevel(*level);
    dialog.m_level = std::move(level);
    return dialog;
}

void LevelLeaderboardManager::Fill() {
    WriteRaw("level-name", m_level->Name());
    list_.emplace(*Root());
    if (ReplaySession::Enabled())
        list_->watch = [this](const BoardRow& row) {
            if (loadingReplay_.Done()) loadingReplay_ = WatchReplayAsync(row);
        };
    AddModeTabs(Part("modes"));
    WireValueChanged<std::string>(FindElement("seasons"),
                                  [this](auto&) { SelectBoard(Part<doc::Dropdown>("seasons").Index()); });
    settings_ = std::make_shared<LevelSettingsTab>(*Root(), m_level, [this](const auto& season) { ApplySeason(season); });
    OnClick("make-seasonal", [this] { settings_->MakeSeasonal(); });
    WireValueChanged<std::string>(FindElement("cadence"), [this](auto&) { settings_->RequestCadence(); });
    OnClick("close-btn", [this] { Close(); });
    Part("close-btn").Focus();
    RenderSeasonBar();
    SetGamemode(m_gamemode);
    if (m_season.PeriodStartUtc) listingSeasons_ = LoadPastSeasons();
}

void LevelLeaderboardManager::OnUnwire() {
    fetching_.Stop(), listingSeasons_.Stop(), loadingReplay_.Stop();
    list_.reset(), settings_.reset();
    UXMLDialog::OnUnwire();
}

// ---- Which board

void LevelLeaderboardManager::AddModeTabs(doc::Element& tabs) {
    for (const std::string& tag : ModesWithBoards(*m_level)) {
        const auto tab = tabs.AddNew<doc::Button>(EscapeRichText(Language::GetTranslation(GameModeData::NameOf(tag))));
        tab->SetName("mode-" + tag);
        OnClick(tab->Name(), [this, tag] { SetGamemode(tag); });
    }
}

void LevelLeaderboardManager::SetGamemode(std::string tag) {
    m_gamemode = std::move(tag);
    for (const auto& tab : FindElement("modes")->Children()) tab->Class("primary", tab->Name() == "mode-" + m_gamemode);
    OnDataChanged();
}

void LevelLeaderboardManager::SelectBoard(int index) {
    m_showLive = index == 0;
    m_shownPeriodStart.reset();
    if (index >= 1 && index <= std::ssize(m_pastSeasons)) m_shownPeriodStart = m_pastSeasons[index - 1].StartUtc;
    OnDataChanged();
}

void LevelLeaderboardManager::ApplySeason(const RolloverSettings& season) {
    m_season = season;
    m_pastSeasons.clear();  // the one that just ended is among them now
    SelectBoard(0);
    RenderSeasonBar();
    listingSeasons_ = LoadPastSeasons();
}

void LevelLeaderboardManager::RenderSeasonBar() {
    const std::vector<std::string> labels = SeasonLabels(m_season, m_pastSeasons);
    WriteText(*Root(), "season-status", SeasonStatus(m_season));
    ShowElement(*Root(), "seasons", !labels.empty());
    if (labels.empty()) return;
    doc::Dropdown& chooser = Part<doc::Dropdown>("seasons");
    chooser.SetChoices(labels);
    chooser.SetQuietly(m_showLive ? labels.front() : labels.back());  // no past one can have been chosen yet
}

Task<> LevelLeaderboardManager::LoadPastSeasons() {
    const auto history = co_await Leaderboards::GetLevelLeaderboardPeriods(m_level->Id(), 0, kMaxPastSeasons, Life());
    if (!history.Success()) co_return;
    m_pastSeasons = history.Value().Periods;
    RenderSeasonBar();
}

// ---- Its rows

void LevelLeaderboardManager::OnDataChanged() {
    fetching_.Stop();
    UpdateUserDataPanel(nullptr);
    const std::string board = BoardOfMode(m_gamemode);
    if (!HasBackend()) return list_->Say(LeaderboardList::kNoConnection);
    if (m_level->Id().empty()) return list_->Say({"lb_local_level", "Only published levels have a leaderboard."});
    if (board.empty()) return list_->Say({"lb_no_scores", "This level keeps no scores."});
    list_->Say(LanguageKey::Raw("PLEASE WAIT..."));
    fetching_ = m_showLive ? FetchLive(board) : FetchPeriod(board, m_shownPeriodStart);
}

Task<> LevelLeaderboardManager::FetchLive(std::string board) {
    const auto page =
        co_await Leaderboards::GetAllByLevel(m_level->Id(), 0, kItemCount, board, CloudFuncOptions::ErrorPopupLocalCache);
    if (!page.Success()) co_return list_->Say(kNotLoaded);
    list_->Show(RowsOf(page.Value()), board);
    for (const Leaderboards::Held& entry : page.Value())
        if (entry && RowOf(*entry).isUser) co_return UpdateUserDataPanel(entry);
    UpdateUserDataPanel(co_await Leaderboards::GetLevelUserLeaderboardData(m_level->Id(), board));
}

Task<> LevelLeaderboardManager::FetchPeriod(std::string board, std::optional<DateTime> start) {
    const auto period = co_await Leaderboards::GetLevelPeriodLeaderboardData(m_level->Id(), start, board, 0, kItemCount);
    if (!period.Success()) {
        list_->Say(kNotLoaded);
        co_return DialogUtil::ShowReportableError(
            {"lb_history_load_failed", "Couldn't load past leaderboards. Please try again."}, period.Typeless(),
            fmt::format("GetLevelPeriodLeaderboardData level={} periodStart={} mode={}", m_level->Id(),
                        start ? FormatDate(*start, "o") : "all-time", board));
    }
    if (period.Value().GameMode != board) co_return list_->Show({}, board);
    list_->Show(RowsOf(period.Value().Rows), board);
    UpdateUserDataPanel(period.Value().User);
}

void LevelLeaderboardManager::UpdateUserDataPanel(const Leaderboards::Held& entry) {
    doc::Element& panel = *FindElement("own");
    const int rank = entry ? entry->Rank() : -1;
    LevelLeaderboardUIItem::MarkPlace(panel, rank);
    WriteText(panel, "username",
              ParseAccountAPI::User() ? EscapeRichText(ParseAccountAPI::Username())
                                      : Language::GetTranslation({"guest_username", "Guest"}));
    WriteText(panel, "score", rank < 1 ? "-----" : entry->DisplayScore());
    WriteText(panel, "placement", rank < 1 ? "N/A" : ToFormattedOrdinal(rank));
}

Task<> LevelLeaderboardManager::WatchReplayAsync(BoardRow row) {
    const ScopedSpinner spinner({"lb_replay_loading", "Loading replay..."});
    const auto replay = co_await ReplayLibrary::DownloadAsync(row.replayUrl, row.name);
    if (!replay.Success())
        co_return DialogUtil::ShowReportableError(
            {"replay_fetch_failed", "Couldn't download that replay."}, replay.Typeless(),
            fmt::format("Leaderboard replay level={} mode={} url={}", m_level->Id(), m_gamemode, row.replayUrl));
    Close();
    GoTo::Replay(replay.Value());
}

void LevelLeaderboardManager::Describe(Type<LevelLeaderboardManager>& t) {
    t.Name("KRB.OnlineLevelStore.LevelLeaderboardManager").Base<StoreDialog>();
}

}  // namespace KRB::OnlineLevelStore
