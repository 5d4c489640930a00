#include "game/screens/popups/level_group_completed_dialog.h"

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/data/store/database.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/framework/ui/disable_legacy_ui.h"
#include "game/framework/ui/menu_keys.h"
#include "game/screens/leagues/league_facts.h"
#include "game/screens/leagues/level_group_card_view.h"
#include "game/screens/popups/prize_claims.h"
#include "game/shell/prizes.h"

using namespace engine;

namespace game {

std::optional<Promise<bool>> LevelGroupCompletedDialog::Open(std::shared_ptr<LevelGroup> league, int rank,
                                                             int64_t rotationStartMs) {
    if (rank < 1 || rank > 3) return std::nullopt;
    auto& dialog = Spawn<LevelGroupCompletedDialog>();
    dialog.GetObject().Add<DisableLegacyUI>();
    dialog.league_ = std::move(league);
    dialog.rank_ = dialog.league_->completedRank = rank;
    dialog.rotationStartMs_ = rotationStartMs;
    return dialog.WaitForResult<bool>();
}

void LevelGroupCompletedDialog::Fill() {
    card_ = std::make_shared<LevelGroupCardView>(Part("lgc-card-slot"), league_, LevelGroupCardView::Kind::Completed);
    card_->Element().Enable(false);
    TrackUnwire([this] { claiming_.Stop(), card_.reset(); });
    OnClick("lgc-claim", [this] {
        if (claiming_.Done()) claiming_ = Claim();
    });
    OnClick("lgc-close", [this] { OnBackRequested(); });
    RenderReward(rank_, Database::profile->cash());
    Part("lgc-claim").Focus();
}

bool LevelGroupCompletedDialog::OnBackRequested() {
    if (!claiming_.Done()) return true;
    SetResult(claimed_);
    Close();
    return true;
}

void LevelGroupCompletedDialog::RenderReward(int rank, int cashBefore) {
    const int prize = LeaguePrizes::ForPlace(rank, league_->completedRotationDays);
    WriteRaw("lgc-amount", "+" + CashText(prize));
    WriteRaw("lgc-total", CashText(cashBefore + prize));
}

Task<> LevelGroupCompletedDialog::Claim() {
    const int before = Database::profile->cash();
    std::optional<ScopedSpinner> spinner(std::in_place, LanguageKey("claiming_reward", "Claiming reward..."));
    const PrizeClaim claim = co_await PrizeClaim::Make(*league_, rotationStartMs_);
    spinner.reset();
    if (claim.end == PrizeClaim::End::NoAnswer)
        co_return DialogUtil::ShowInfoDialog({"no_connection", "No internet connection at the moment. Try again later"});
    claimed_ = claim.end != PrizeClaim::End::Waits;
    if (claim.end == PrizeClaim::End::Paid) RenderReward(claim.rank, before);
    else if (!claimed_)
        DialogUtil::ShowInfoDialog({"reward_claim_retry_later",
                                    "Couldn't claim your reward right now. It will still be waiting for you next time."});
    else DialogUtil::ShowInfoDialog({"league_reward_claimed", "This reward has been claimed already."});
    SetResult(claimed_);
    Close();
}

void LevelGroupCompletedDialog::Describe(Type<LevelGroupCompletedDialog>& t) {
    t.Name("LevelGroupCompletedDialog").Base<StoreDialog>();
}

}  // namespace game
