#pragma once

#include <optional>

#include "game/screens/levels/leaderboards/leaderboard_list.h"
#include "game/screens/levels/leaderboards/level_settings_tab.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

// The leaderboards of a level: the best of one game mode and season, and where the player stands.
class LevelLeaderboardManager final : public StoreDialog {
public:
    // Without a tag, it opens the board of the first game mode that has one.
    static LevelLeaderboardManager& Open(std::shared_ptr<PublishedLevel>, std::string gamemodeTag = {});

    static void Describe(engine::Type<LevelLeaderboardManager>&);

private:
    int PanelSortingOrder() const override { return 1150; }  // below the preview of a truck, which opens over it
    void Fill() override;
    void OnUnwire() override;

    void AddModeTabs(doc::Element& tabs);
    void SetGamemode(std::string tag);
    void SelectBoard(int index);
    void ApplySeason(const RolloverSettings&);
    void RenderSeasonBar();
    engine::Task<> LoadPastSeasons();

    void OnDataChanged();
    engine::Task<> FetchLive(std::string board);
    engine::Task<> FetchPeriod(std::string board, std::optional<engine::DateTime> start);
    void ShowRows(BoardRows, std::string_view board);
    void UpdateUserDataPanel(const Leaderboards::Held&);
    engine::Task<> WatchReplayAsync(BoardRow);

    std::shared_ptr<PublishedLevel> level_;
    std::string gamemode_;  // tag of the game mode whose board is shown
    RolloverSettings season_;
    std::vector<PastPeriod> pastSeasons_;
    bool showLive_ = true;
    // Start of the past season that is shown; none: the current board, or that of all time
    std::optional<engine::DateTime> shownPeriodStart_;
    std::optional<LeaderboardList> list_;
    std::shared_ptr<LevelSettingsTab> settings_;
    engine::Task<> fetching_, listingSeasons_, loadingReplay_;
};

}  // namespace game
