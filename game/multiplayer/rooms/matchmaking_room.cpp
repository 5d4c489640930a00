// The room of a random match: votes, the minute after which it starts by itself, and the search while nobody comes.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/types/type.h"
#include "game/framework/util/chance.h"
#include "game/multiplayer/finding/matchmaking_coordinator.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"

using namespace engine;

namespace game {

using Room = MultiplayerMatchmakingManager;

static constexpr double kRestartSearch = 3;  // seconds that the host is alone before the search begins again
static constexpr int kArenas = 40;

// ---- Votes

bool Room::CanVote() const {
    return CountdownState() == CountdownPhase::NotStarted && PlayerCount() >= 2 && PlayerCount() < MostPlayers();
}

void Room::CastStartVote() {
    if (CanVote() && !HasLocalStartVote()) rpcCastStartVote_();
}

void Room::RegisterStartVote(Sender voter) {
    if (CanVote() && !netStartVotes_.Contains(voter.player)) netStartVotes_.Add(voter.player);
}

int Room::CountValidStartVotes() const {
    if (!Network()) return 0;
    const List<PlayerRef> players = Network()->Session().Players();
    return int(std::ranges::count_if(players, [&](PlayerRef one) { return netStartVotes_.Contains(one); }));
}

bool Room::HasVoted(PlayerRef player) const { return Network() && netStartVotes_.Contains(player); }
bool Room::HasLocalStartVote() const { return Network() && HasVoted(Network()->Session().Local()); }

// ---- The start

int Room::AutoStartSecondsRemaining() const {
    if (!Network() || !netAutoStartDeadlineTick_) return 0;
    const NetworkSession& session = Network()->Session();
    return std::max(0, int(std::ceil((double(netAutoStartDeadlineTick_) - session.Tick()) * session.TickSeconds())));
}

void Room::HostUpdate() {
    NetworkSession& session = Network()->Session();
    if (std::exchange(isDrawn_, false))
        session.SetProperties({{"LevelName", "1"}});  // the level that all random matches ask for
    const int players = PlayerCount();
    const List<PlayerRef> here = session.Players();
    // A vote goes with its player: the next one may have their number.
    for (int i = netStartVotes_.size() - 1; i >= 0; i--)
        if (!std::ranges::count(here, netStartVotes_[i])) netStartVotes_.Remove(netStartVotes_[i]);
    if (players < 2) {
        netAutoStartDeadlineTick_ = 0;
        return netStartVotes_.Clear();
    }
    if (players < MostPlayers() && !netAutoStartDeadlineTick_)
        netAutoStartDeadlineTick_ = session.Tick() + session.Ticks(AutoStartSeconds);
    const bool isDue =
        players >= MostPlayers() || CountValidStartVotes() >= players || session.Tick() >= netAutoStartDeadlineTick_;
    if (isDue && CanStartMatch().empty()) StartMatch();
}

void Room::OnCountdown() {
    netAutoStartDeadlineTick_ = 0;
    netStartVotes_.Clear();
    isDrawn_ = true;
    std::mt19937 chance = NewChance();
    Network()->Session().SetProperties(
        {{"LevelName", std::to_string(std::uniform_int_distribution(1, kArenas)(chance))}, {"LevelID", "LEGACY"}});
}

// ---- While the host is alone

void Room::OnUpdate() {
    MultiplayerRoomManager::OnUpdate();
    if (IsMine()) SearchWhileAlone();
}

void Room::SearchWhileAlone() {
    const FusionLauncher& launcher = *FusionUtility::instance->fusionLauncher;
    if (PlayerCount() > 1 || MatchmakingCoordinator::IsSearching() || launcher.IsReconnecting() ||
        launcher.IsLeavingIntentionally())
        return void(aloneSince_ = 0);
    if (!aloneSince_) aloneSince_ = Time::Unscaled();
    if (Time::Unscaled() - aloneSince_ < kRestartSearch) return;
    aloneSince_ = 0;
    MatchmakingCoordinator::BeginExpandingSearch(SessionText("GameModeKey"));
}

void Room::Describe(Type<Room>& t) {
    t.Name("MultiplayerFusion.MultiplayerMatchmakingManager").Base<MultiplayerRoomManager>();
}

}  // namespace game
