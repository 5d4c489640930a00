#pragma once

#include "game/online/levels/leagues/level_group_query.h"
#include "game/screens/leagues/level_group_card_view.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

// The list of leagues: those that one can enter, is in or has finished; or, for whoever builds levels, their own. With a
// private league's code, players join it here. It remembers its tab and search until the player signs in or out.
class LevelGroupBrowserMenu final : public StoreDialog {
public:
    enum class BrowseMode { EDITOR, COMMUNITYPLAY };

    static LevelGroupBrowserMenu& Create() { return Open(BrowseMode::COMMUNITYPLAY); }
    static LevelGroupBrowserMenu& CreateLevelEditorMenu() { return Open(BrowseMode::EDITOR); }
    static void ReopenPendingLeague();  // called in the main menu after a run of a league, to open that league again

    static inline std::shared_ptr<LevelGroup> pendingLeague;

    void OnUpdate() override;
    static void Describe(engine::Type<LevelGroupBrowserMenu>&);

private:
    struct Tab;
    static LevelGroupBrowserMenu& Open(BrowseMode);
    static std::span<const Tab> Tabs(BrowseMode);

    void Fill() override;
    void OnShow() override;
    void AddTabs();
    engine::Task<> ChooseTab(int position);
    void ResetAndReload();
    void BeginList();  // only prepares the list; OnUpdate loads it
    engine::Task<> FetchPage();
    engine::Task<> FetchNews();
    void CreateCard(std::shared_ptr<LevelGroup>, bool isNews = false);
    void SayEmpty(bool failed);
    void OpenLeague(std::shared_ptr<LevelGroup>);
    void AskForCode(std::string before = "");
    engine::Task<> OpenByInviteCode(std::string code);

    BrowseMode browseMode_ = BrowseMode::COMMUNITYPLAY;
    int tab_ = 0;
    // It opened on the leagues in progress, since there may be one. If there is none, the leagues to enter are shown
    bool isGuess_ = false;
    std::shared_ptr<LevelGroupQuery> query_;
    PageToken cursor_;
    std::deque<LevelGroupCardView> cards_;
    engine::Task<> loading_, busy_;
    doc::Timer typingPause_;
    bool failed_ = false;
    bool stale_ = false;  // true: a league was opened from the list, and may have changed
};

}  // namespace game
