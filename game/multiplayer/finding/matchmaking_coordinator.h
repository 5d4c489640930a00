#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/net/session/session.h"
#include "engine/scene/behaviour.h"
#include "game/multiplayer/finding/session_directory.h"

namespace game {

// For a host who is alone in a random match: it looks for others who wait, a region further every 15 s, and moves the host
// to them.
class MatchmakingCoordinator final : public engine::Behaviour, public engine::SessionEvents {
public:
    using Listing = SessionDirectory::Listing;

    static void BeginExpandingSearch(std::string gamemodeKey);
    static void Stop();
    static bool IsSearching() { return bool(instance_); }
    static std::string DescribeSearch();  // three lines; empty until it has begun

    // All who wait come to the same verdict without a word between them: the larger session stays, of equals the first by
    // name. One that stays, and that nobody can reach, moves all the same. nullptr: stay.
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
    double nextWidenAt_ = 0, nextListAt_ = 0;  // real time
    engine::Task<> listing_;
    std::optional<SessionDirectory::Snapshot> snapshot_;
    std::vector<Listing> nearby_;  // on the same relay, also of players without an account, whom the directory doesn't know
};

}  // namespace game
