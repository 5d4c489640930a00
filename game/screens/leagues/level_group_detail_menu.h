#pragma once

#include <deque>

#include "game/online/levels/leagues/level_group_leaderboards.h"
#include "game/screens/leagues/league_logo.h"
#include "game/screens/leagues/league_marks.h"
#include "game/screens/leagues/league_news.h"
#include "game/screens/leagues/league_run.h"
#include "game/screens/leagues/league_settings.h"
#include "game/screens/leagues/league_standings_view.h"
#include "game/screens/levels/level_views.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

// Shows one league: its events, standings and announcements. Its owner can edit it here: levels, order, modes, name,
// seasons.
class LevelGroupDetailMenu final : public StoreDialog {
public:
    static LevelGroupDetailMenu& Open(std::shared_ptr<LevelGroup>, bool edit);  // null: opens a new league
    void TakeDraft(const LeagueRun&);  // takes over changes that were made before the league was tested
    static inline std::shared_ptr<const LeagueRun> pendingDraft;
    static std::shared_ptr<LevelGroup> Known(const std::string& id, const std::string& displayName);

    void OnApplicationQuit() override;

    static void Describe(engine::Type<LevelGroupDetailMenu>&);

private:
    struct Event : LeagueRun::Event {
        ShownPicture picture;
    };

    void Fill() override;
    bool OnBackRequested() override;
    engine::Task<> Load();
    engine::Task<> DesignLogo();
    engine::Task<> OfferDraft();
    void TakeRecord(const engine::Parse::Map&);
    void WriteCode() const;

    // Events
    void ShowTab(int);
    void BuildTiles();
    std::vector<int> Order() const;  // order of the tiles: events in which the player did worst come first
    void AddTile(int index);
    void DescribeTile(doc::Element& tile, int index) const;
    void AddEditButtons(doc::Element& tile, int index);
    void SelectTile(int index);
    engine::Task<> PlayLevel();

    // Editing
    void TakeSettings();
    std::shared_ptr<LeagueRun> Draft() const;
    engine::Task<> TryOut();
    void AddLevel();
    // Adds the level with its first game mode that isn't used yet. Each mode of a level can occur only once
    void TakeLevel(HeldLevel);
    bool HasEvent(const PublishedLevel&, const std::string& mode) const;
    engine::Task<> RemoveLevel(int index);
    void Move(int index, int to);
    void ChangeMode(int index);
    void ChooseRevision(int index);
    // The revision holds for all modes of the level in this league
    engine::Task<> TakeRevision(std::shared_ptr<PublishedLevel>, std::string id);
    void DragTile(doc::Element& tile, int index);
    void ToggleInCollage(int index);
    void PruneCollage();
    void ShowCollage();
    void MarkDirty() { dirty_ = isUnkept_ = true; }
    void KeepDraft();
    engine::Task<> SaveLevelList();
    engine::Task<> LeaveAsking();

    std::shared_ptr<LevelGroup> league_;
    bool editMode_ = false, dirty_ = false, isDraft_ = false;
    std::string maker_;          // the player with whose drafts this one is kept, see Ownership
    bool isUnkept_ = false;      // something has changed since the draft was kept
    int currentLevelIndex_ = 0;  // the event that the player has come to. All later ones are locked
    int selected_ = -1, tab_ = 0;
    std::deque<Event> events_;
    LevelGroupLeaderboards::Standings standings_;
    std::optional<LeagueStandings> board_;
    std::optional<LeagueNews> news_;
    std::optional<LeagueMarks> marks_;
    std::optional<LeagueSettings> settings_;  // only set while the league is edited
    std::shared_ptr<LeagueLogo> logo_;
    std::vector<std::string> collage_;  // ids of the levels whose pictures stand for the league; none: the first four
    std::deque<ShownPicture> collagePictures_;
    doc::Timer codeReturns_;
    std::string ownerName_;
    LeagueSettings::Promise promise_;
    engine::Task<> busy_;
};

}  // namespace game
