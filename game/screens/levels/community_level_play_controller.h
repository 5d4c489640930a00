#pragma once

#include <map>

#include "game/online/levels/boards/leaderboards.h"
#include "game/replay/ghost/ghost_options.h"
#include "game/screens/levels/level_views.h"

namespace game {

// The last step before a level of the store is played: in which game mode, and how the player stands in it.
class CommunityLevelPlayController final : public StoreDialog {
public:
    static void InitializeGamemodeMenu(HeldLevel, std::function<void()> onMenuClosed);  // called unless play begins

    // A level whose mode could not be played after all. The main menu offers its modes again, and says why.
    static inline HeldLevel pendingGamemodeSelect;
    static inline std::string pendingGamemodeMessage;

    static void Describe(engine::Type<CommunityLevelPlayController>&);

private:
    void Fill() override;
    bool OnBackRequested() override;
    void IntializeGamemodeDetails(const std::string& tag);
    engine::Task<> FetchStats(std::string tag);
    void UpdateStatsText(const Leaderboards::Held&);
    void AddModeOptions();
    void ShowLanes();
    void PlayCommunityLevel();

    HeldLevel selectedCommunityLevel_;
    std::string selectedGamemodeTag_;
    std::function<void()> onMenuClose_;
    std::map<std::string, Leaderboards::Held> gamemodeLeaderboardsData_;
    ShownPicture picture_;
    engine::Task<> fetching_;  // only for the chosen mode, so that a late answer can't show under another one

    // These belong to the panel. The run gets the options that were chosen.
    engine::Ref<DragraceModeOptions> lanes_;
    engine::Ref<FreeroamModeOptions> freeroam_;
    engine::Ref<MechanicalFailuresModeOptions> failures_;
    engine::Ref<GhostModeOptions> ghost_;
};

}  // namespace game
