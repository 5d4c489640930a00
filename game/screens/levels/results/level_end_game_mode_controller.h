#pragma once

#include "game/screens/levels/leaderboards/leaderboard_list.h"
#include "game/screens/levels/results/level_run.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

// The end of a run on a published level. It leads through three pages: the result beside the leaderboard, a card to share,
// and, until the player has rated the level, its stars.
class LevelEndGameModeController final : public StoreDialog {
public:
    struct Settled {
        LevelRun run;
        engine::Promise<RunStanding> standing;  // comes when the server has answered
    };
    // Pays the run and begins to post it. To be called as soon as it is over: the player may close the game before the screen.
    static Settled Settle(LevelRun);

    // One of the two functions is called after the screen has closed.
    static LevelEndGameModeController& Show(Settled, std::function<void()> onEnd, std::function<void()> onRestart);
    using UXMLDialog::Show;  // shows the screen again after Hide

    static void Describe(engine::Type<LevelEndGameModeController>&);

private:
    enum class Page { Results, Share, Rating };

    int PanelSortingOrder() const override { return 1100; }
    doc::PanelSettings* CreatePanelSettings() override {
        return &UIPanelSettingsFactory::CreateWorkbench(PanelSortingOrder());
    }
    void Fill() override;
    void OnShow() override;
    void OnUnwire() override;
    bool OnBackRequested() override;

    void WireButtons();
    void ShowLevel();
    void TurnTo(Page);
    void GoOn();
    void Leave(const std::function<void()>& then);

    engine::Task<> Rank(engine::Promise<RunStanding>);
    void SetupPlayerScoreUI(const RunVerdict&);
    engine::Task<> LogIn();
    engine::Task<> Watch();  // plays the replay of the run
    void ShowCash();
    engine::Task<> AnimateCash();
    engine::Task<> CountCash(const char* bonus, int from, int to);

    void SetUpScreenshotUI(const RunStanding&);
    engine::Task<> ShareScreenshot();

    void ChooseStars(int);
    engine::Task<> SubmitRating();
    std::string RatedKey() const { return "rated_level_" + run_.level->Id(); }

    LevelRun run_;
    engine::Promise<RunStanding> standing_;
    std::function<void()> onEnd_, onRestart_;
    Page page_ = Page::Results;
    int rating_ = 0;      // stars; 0: none chosen
    int shownRank_ = -1;  // the rank on the card. Below 1: the player has none
    std::optional<LeaderboardList> list_;
    engine::Task<> counting_, busy_;
};

}  // namespace game
