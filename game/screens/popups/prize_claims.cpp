#include "game/screens/popups/prize_claims.h"

#include "game/data/records/waiting.h"
#include "game/data/store/careers.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/random_id.h"
#include "game/framework/util/words.h"
#include "game/online/backend/account.h"
#include "game/online/levels/store_calls.h"
#include "game/screens/leagues/league_facts.h"
#include "game/screens/leagues/level_group_card_view.h"
#include "game/shell/prizes.h"

using namespace engine;

namespace game {
namespace {

std::vector<OpenPrizeClaim> OpenClaims() {
    RecordStore* const store = Database::ObjectDb();
    const auto user = ParseAccountAPI::User();
    if (!store || !user) return {};
    return store->Where<OpenPrizeClaim>([&](const OpenPrizeClaim& claim) { return claim.user == user->Id(); });
}

// Pays a claim once: it may have been sent from two places.
bool Close(const OpenPrizeClaim& claim, int prize) {
    RecordStore* const store = Database::ObjectDb();
    if (!store || !store->First<OpenPrizeClaim>([&](const OpenPrizeClaim& open) { return open.id == claim.id; }))
        return false;
    Database::Delete(claim);  // saved together with the cash
    if (prize > 0) Database::EarnCash(prize, "levelgroup_completed");
    else Database::SaveProfile();
    return true;
}

Task<PrizeClaim> Send(OpenPrizeClaim claim) {
    Parse::Map parameters{{"levelGroupId", claim.league}, {"claimId", claim.id}};
    if (claim.rotationStart >= 1) parameters.Set("rotationStart", int64_t(claim.rotationStart));
    const auto answer = co_await CallWithin(kSlowCallSeconds, "ClaimLevelGroupReward", std::move(parameters));
    if (!answer.Success() || !Careers::IsOpenFor(claim.user)) co_return {};  // the claim stays open, and is paid later
    if (answer.Value()["waits"].Bool()) co_return {PrizeClaim::End::Waits};
    const int rank = answer.Value()["granted"].Bool() ? GetInt(answer.Value()["rank"]) : 0;
    const int prize = LeaguePrizes::ForPlace(rank, claim.rotationDays);
    const bool isPaid = Close(claim, prize) && prize > 0;
    co_return {isPaid ? PrizeClaim::End::Paid : PrizeClaim::End::Refused, rank};
}

}  // namespace

Task<PrizeClaim> PrizeClaim::Make(const LevelGroup& league, int64_t rotationStartMs) {
    for (const OpenPrizeClaim& open : OpenClaims())
        if (open.league == league.Id() && open.rotationStart == double(rotationStartMs)) co_return co_await Send(open);
    OpenPrizeClaim claim;
    claim.id = RandomId();
    claim.user = ParseAccountAPI::User() ? ParseAccountAPI::User()->Id() : "";
    claim.league = league.Id(), claim.leagueName = NameOf(league);
    claim.rotationStart = double(rotationStartMs), claim.rotationDays = league.completedRotationDays;
    Database::StoreObject(claim);
    co_return co_await Send(claim);
}

bool PrizeClaim::AnyOpen() { return !OpenClaims().empty(); }

Task<> PrizeClaim::FinishOpen() {
    for (const OpenPrizeClaim& claim : OpenClaims()) {
        const PrizeClaim made = co_await Send(claim);
        if (made.end == End::Paid)
            DialogUtil::ShowInfoDialog(LanguageKey("league_prize_paid", "Your prize from {0} is here: {1}")
                                           .With(EscapeRichText(claim.leagueName),
                                                 CashText(LeaguePrizes::ForPlace(made.rank, claim.rotationDays))));
    }
}

}  // namespace game
