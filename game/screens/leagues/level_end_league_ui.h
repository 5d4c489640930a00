#pragma once

#include "game/online/levels/leagues/level_group_leaderboards.h"
#include "game/screens/leagues/league_run.h"
#include "game/screens/levels/level_views.h"
#include "game/screens/levels/results/level_run.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

class UnsentRun;

// The end of a league's event: sends the run, pays for places climbed, shows the event's board and what comes next.
class LevelEndLeagueUI final : public StoreDialog {
public:
    using Kept = std::shared_ptr<const UnsentRun>;

    // Call it as soon as the run is over. If the player closes the game before the screen opens, the run is sent at the next
    // start.
    static Kept Keep(const LevelRun&, const LeagueRun&);
    static LevelEndLeagueUI& Show(LevelRun, std::shared_ptr<const LeagueRun>, std::function<void()> onEnd,
                                  std::function<void()> onRestart, Kept = {});
    using UXMLDialog::Show;

    static void Describe(engine::Type<LevelEndLeagueUI>&);

private:
    using RunResult = LevelGroupLeaderboards::RunResult;
    using Row = LevelGroupLeaderboards::LeaderboardRow;

    int PanelSortingOrder() const override { return 1100; }
    void Fill() override;
    void OnUnwire() override;
    bool OnBackRequested() override;

    engine::Task<> Submit();
    void ShowSending();
    // `refusal` is the server's reason. Without one, the player can try again
    void ShowFailure(const std::optional<std::string>& refusal);
    void ShowRun(const RunResult&, int reward);
    void AddRow(const Row&, const Row* above, const RunResult&);
    void LetRowsIn();
    void DescribeOwnRow(doc::Element& who, const Row&, const Row* above, const RunResult&);
    engine::Task<> CountUp(int reward);
    engine::Task<> WatchReplay(std::string url, std::string name);
    std::string ScoreText(int score) const { return LevelGroupLeaderboards::FormatScore(run_.Board(), score); }
    const LeagueRun::Event* NextEvent() const;  // nullptr: there is no next event, or it stays locked
    void ShowNextEvent();
    void MarkButton();
    void Leave(const std::function<void()>& then);

    LevelRun run_;
    Kept kept_;
    std::shared_ptr<const LeagueRun> league_;
    std::function<void()> onEnd_, onRestart_;
    ShownPicture nextPicture_;
    bool isSending_ = false;
    int rows_ = 0;
    engine::Task<> counting_, downloading_;
};

}  // namespace game
