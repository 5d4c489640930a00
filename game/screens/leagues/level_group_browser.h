#pragma once

#include <deque>

#include "game/online/levels/leagues/league_progress.h"
#include "game/screens/leagues/league_run.h"
#include "game/screens/levels/level_views.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

// A league whose levels are driven one after the other, for stars: those behind the player with what they reached there,
// the one they have come to, and locked ones. Two may be skipped in a season. Anybody may look; playing takes an account.
class LevelGroupBrowser final : public StoreDialog {
public:
    static constexpr int kSkips = 2;  // levels that a player may skip in a season; the server counts them

    static LevelGroupBrowser& Create(std::string levelGroupId, LanguageKey displayName);
    static void ReopenAfter(const LeagueRun&);  // opens the league again as soon as the main menu is there
    static bool Reopen();                       // called by the main menu. False: no such run has just ended

    static void Describe(engine::Type<LevelGroupBrowser>&);

private:
    struct Event : LeagueRun::Event {
        ShownPicture picture;
    };

    void Fill() override;
    void OnShow() override;
    engine::Task<> InitializeLevelBrowser();
    engine::Task<bool> QueryLevels();
    void ShowLevels();
    void AddPreview(int index);
    void AddProgress(doc::Element& strip, const Event&) const;
    void UpdateSkipState();
    engine::Task<> Play(int index);
    void ExecutePlayLevel(int index);
    engine::Task<> ClaimSkipReward();
    void Edit();

    LanguageKey displayName_;
    std::shared_ptr<LevelGroup> league_;
    std::deque<Event> events_;
    LevelGroupProgressResult progress_;
    int currentLevelIndex_ = 0;  // equals the number of levels once all have been driven
    bool wasEdited_ = false;
    engine::Task<> busy_;
};

std::string BestTimeText(int milliseconds);  // a text like "1:05.43" or "9.99", and "-.--" if there is no time

}  // namespace game
