#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/net/session/session.h"
#include "engine/scene/behaviour.h"
#include "game/multiplayer/finding/session_directory.h"

namespace game {

// For a host who is alone in a random match: searches for other waiting players, in one more region every 15 s, and moves
// the host to their session.
class MatchmakingCoordinator final : public engine::Behaviour, public engine::SessionEvents {
public:
    using Listing = SessionDirectory::Listing;

    static void BeginExpandingSearch(std::string gamemodeKey);
    static void Stop();
    static bool IsSearching() { return bool(instance_); }
    static std::string DescribeSearch();  // three lines of text; empty until the search has begun

    // Sessions that wait for players merge, and each works out by itself who moves: the smaller one, or of equal ones the
    // later by name. If nobody can reach a session, it moves anyway. nullptr: stay.
    static const Listing* ChooseMove(const engine::SessionInfo& own, std::string_view gamemodeKey, std::span<const Listing>,
                                     std::span<const std::string> searchedRegions);
    static bool CanReachUs(const Listing&, std::string_view ownRegion);

    void OnSessionList(engine::NetworkSession&, const engine::List<engine::SessionInfo>&) override;

    static void Describe(engine::Type<MatchmakingCoordinator>&);

private:
    engine::Task<> Run();
    engine::Task<bool> TickStillSearching();
    engine::Task<> RefreshList();
    std::vector<Listing> Others() const;
    static engine::Task<> MigrateInto(std::string sessionName, std::string region);

    std::span<const std::string> Searched() const { return std::span(regionOrder_).first(nextRegion_); }
    std::string DescribeOthers() const;
    std::string DescribeNextStep() const;

    static inline engine::Ref<MatchmakingCoordinator> instance_;

    std::string gamemodeKey_;
    std::vector<std::string> regionOrder_;
    std::size_t nextRegion_ = 0;
    // When the search widens next, and when the list is fetched next, in real time
    double nextWidenAt_ = 0, nextListAt_ = 0;
    engine::Task<> listing_;
    std::optional<SessionDirectory::Snapshot> snapshot_;
    // Sessions on the same relay. Includes those of players without an account, which the directory doesn't know
    std::vector<Listing> nearby_;
};

}  // namespace game
