#include "game/modes/match/scripted/parents_gate.h"

#include "engine/core/time.h"
#include "engine/net/session/network_behaviour.h"
#include "engine/net/session/session.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/multiplayer/moderation/moderation.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/session/join_codes.h"
#include "game/screens/settings/parental_lock.h"

using namespace engine;

namespace game {

static constexpr double kLooksEvery = 0.5;  // seconds: the host may open the match to all

static bool IsPrivate() { return MultiplayerRoomManager::SessionText(kVisibility) == kPrivate; }

// A host without an account is only known for this match, and not by their code: while they are away, strangers could host
// with it.
static UIOptionParental::Friends Friends() {
    const std::string owner = MultiplayerServerOwner::ResolveOwnerObjectId();
    const SessionInfo* const match = FusionUtility::Runner() ? FusionUtility::Runner()->Info() : nullptr;
    return {JoinCodes::used, owner.empty() && match ? match->name : owner};
}

bool ParentsGate::IsOpen() { return OnlineChat::IsAllowed() || (IsPrivate() && UIOptionParental::AreIn(Friends())); }

void ParentsGate::TurnAway() {
    MultiplayerSpinner::LeaveSession();
    DialogUtil::ShowInfoDialog({"parental_own_modes",
                                "Online chat is off here, and players' own modes can show words. So they are for private "
                                "matches of friends: join one by its code, and have a parent let it in."});
}

static Task<> Ask(Ref<NetworkSession> session, Cancel cancel) {
    const bool isIn = co_await UIOptionParental::AskToLetIn(Friends(), cancel);
    if (!isIn && session && session == FusionUtility::Runner()) ParentsGate::TurnAway();
}

void ParentsGate::Update(const NetworkBehaviour& match) {
    if (Time::Unscaled() < next_) return;
    next_ = Time::Unscaled() + kLooksEvery;
    if (IsOpen()) return;
    NetworkSession& session = match.Network()->Session();
    // Nobody else has seen the session yet, so it can still get another code
    if (match.IsMine() && session.Players().size() == 1 && !IsPrivate()) {
        JoinCodes::used = JoinCodes::CodeIn(kPrivate);
        session.SetProperties(
            {{std::string(kVisibility), std::string(kPrivate)}, {std::string(kJoinCode), JoinCodes::used}});
    } else if (!IsPrivate() || JoinCodes::used.empty()) return TurnAway();
    if (std::exchange(asks_, true)) return;
    Ask(&session, match.Life()).Forget();
}

}  // namespace game
