#pragma once

#include "engine/core/list.h"
#include "engine/net/session/ids.h"
#include "game/multiplayer/worlds/restoring.h"
#include "game/online/worlds/build_world_client.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

// Lets the owner and administrators of a world manage it while they are there: its players, reports, building, settings, and
// help. All tabs fill the same list.
class BuildAdminPanel final : public StoreDialog {
public:
    static void Open() { Spawn<BuildAdminPanel>(); }
    void OnUpdate() override;
    static void Describe(engine::Type<BuildAdminPanel>&);

private:
    enum class Tab { Players, Reports, Activity, Settings, Help };
    struct Action {
        LanguageKey caption;
        std::function<void()> act;
    };

    void Fill() override;
    void Select(Tab);
    void Refresh() { StartRoutine(Populate(++generation_)); }
    engine::Task<> RefreshSoon();
    engine::Task<> Populate(int generation);
    bool IsStale(int generation) const { return IsGone() || generation != generation_; }
    void AddRow(const LanguageKey& main, const LanguageKey& sub, std::vector<Action> = {});

    engine::Task<> PopulatePlayers(int generation);
    engine::Task<> PopulateReports(int generation);
    engine::Task<> PopulateActivity(int generation);
    void PopulateSettings();
    void PopulateHelp();

    void Ban(std::string userId, std::string name, engine::PlayerRef);
    engine::Task<> BanThenRefresh(std::string userId, engine::PlayerRef, std::string reason, int minutes);
    engine::Task<> LoadSettings();
    engine::Task<> Rename(std::string);
    engine::Task<> Apply(engine::Task<Response<BuildWorldClient::WorldSettings>>);
    static engine::Task<> CloseWorld(std::string worldId);
    static engine::Task<> ChooseCheckpoint(std::string worldId);
    static engine::Task<> Follow(engine::Task<WorldRestoring::Outcome>);
    static engine::Task<> RestoreLatestCheckpoint(std::string worldId, int damagedRevision);

    Tab tab_ = Tab::Players;
    int generation_ = 0;
    engine::List<engine::PlayerRef> players_;  // the other players who are listed
    std::string worldId_;
    std::optional<BuildWorldClient::WorldSettings> settings_;
};

}  // namespace game
