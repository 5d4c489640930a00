#include "game/modes/match/last_match.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/types/type.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/modes/match/cash_prizes.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/rooms/match_runner.h"
#include "game/shell/prizes.h"

using namespace engine;

namespace game {

void LastMatch::OnSpawned() {
    current = this;
    cameTick_ = Network()->Session().Tick();
}

void LastMatch::OnDespawned(bool) {
    if (current == this) current = nullptr;
}

void LastMatch::State_Keep(const NetworkObject& match, std::span<const Place> places, bool pays) {
    if (!IsMine()) return;
    netPlaces_.Clear();
    for (Place one : places) {
        if (!one.awayTick) one.awayTick = Network()->Session().Tick();  // they may go before they have seen the results
        netPlaces_.Add(one);
    }
    netPays_ = pays;
    netMatch_ = match.Id();
}

// While the match is still there, it shows its results itself.
void LastMatch::OnUpdate() {
    constexpr double kBetweenPayments = 30;  // seconds. No match is shorter, but a changed host could make up many
    const NetworkPlayer* const own = NetworkPlayer::local.Get();
    if (!Network() || !own || !own->Network() || netMatch_ == told_ || Time::Real() < nextPayment_) return;
    const MatchRunner* const match = MatchRunner::current.Get();
    if (match && match->Network() && match->Network()->Id() == netMatch_.Get()) return;
    told_ = netMatch_;
    nextPayment_ = Time::Real() + kBetweenPayments;
    TellOwnPlace();
}

void LastMatch::TellOwnPlace() const {
    constexpr double kHeld = 120;  // seconds
    const NetworkPlayer& own = *NetworkPlayer::local;
    const auto isOwn = [&](const Place& one) {
        return one.account.Text() == own.Account() && one.name == own.KnownName() &&
               double(cameTick_) - one.awayTick <= Network()->Session().Ticks(kHeld);
    };
    int found = 0;
    while (found < netPlaces_.size() && !isOwn(netPlaces_[found])) found++;
    if (found == netPlaces_.size() || MultiplayerCashPrizes::WasAwarded(Network()->Session(), netMatch_)) return;
    const int place = netPlaces_[found].place;
    const auto prizes = MultiplayerCashPrizes::ForField(netPlaces_.size());
    const int prize = netPays_ && place > 0 && std::size_t(place) <= prizes.size() ? prizes[std::size_t(place - 1)] : 0;
    MultiplayerCashPrizes::Award(Network()->Session(), netMatch_, prize);
    const std::string ordinal = ToLocalizedOrdinal(place);
    DialogUtil::ShowInfoDialog(
        place < 1 ? LanguageKey("mp_draw_while_away", "Your last match ended in a draw while you were away.")
        : prize ? LanguageKey("mp_place_while_away", "Your last match ended while you were away. You came {0} and won {1}.")
                      .With(ordinal, CashText(prize))
                : LanguageKey("mp_place_without_prize", "Your last match ended while you were away. You came {0}.")
                      .With(ordinal));
}

void LastMatch::Describe(Type<LastMatch>& t) { t.Name("MultiplayerFusion.LastMatch").Base<NetworkBehaviour>(); }

}  // namespace game
