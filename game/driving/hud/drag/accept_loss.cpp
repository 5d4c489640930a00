#include "game/driving/hud/drag/accept_loss.h"

#include "game/framework/ui/dialogs/builders.h"

namespace game {

engine::Ref<PopupDialog> AskToAcceptLoss(const engine::Cancel& screen, std::function<void()> accepts,
                                         std::function<void()> triesAgain) {
    return ConfirmDialogBuilder::Create({"drag_accept_loss", "Leave it at that? You are out of this event then."})
        .WithConfirmKey({"NO THANKS", "NO THANKS"})
        .WithConfirmCallback(std::move(accepts))
        .WithDenyKey({"TRY AGAIN", "TRY AGAIN"})
        .WithDenyCallback(std::move(triesAgain))
        .WithTwoWaysOn()
        .WithFocusOnBack()
        .Build(screen);
}

}  // namespace game
