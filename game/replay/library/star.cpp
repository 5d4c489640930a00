#include "game/replay/library/star.h"

#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/library/sync.h"

using namespace engine;

namespace game::ReplayLibrary {

static Task<> DeleteThenTell(StoredReplay replay, std::function<void(const Response<>&)> tell) {
    tell(co_await DeleteAsync(std::move(replay)));
}

void RemoveStar(std::string_view replayId, std::function<void()> done) {
    const auto replay = Find(replayId);
    if (!replay) return;
    const auto tell = [done](const Response<>& removed) {
        if (removed.Success()) return done();
        DialogUtil::ShowReportableError({"replay_save_failed", "Couldn't save the replay."}, removed,
                                        "ReplayLibrary.RemoveStar");
    };
    if (!OnlyStarKeeps(*replay)) return tell(SetSaved(*replay, false));
    DialogUtil::ShowLossDialog(
        {"replay_unstar_deletes", "Only its star keeps this replay: of the others, the newest twenty stay. Delete it?"},
        [=] { DeleteThenTell(*replay, tell).Forget(); }, {"Delete", "Delete"}, {"replay_keep", "Keep"});
}

}  // namespace game::ReplayLibrary
