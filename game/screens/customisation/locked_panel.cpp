#include "game/screens/customisation/locked_panel.h"

#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"

using namespace engine;

namespace game {

void Reward_LockedUI::InitializeLockedUI(std::string message, std::function<void()> onClick) {
    lockedTitle->text = std::move(message);
    if (onClick) openTruckCollectionButton->clicked.Add(std::move(onClick)).Forget();
}

void Reward_LockedUI::Describe(Type<Reward_LockedUI>& t) {
    t.Name("Reward_LockedUI").Base<Behaviour>();
    t.Field("lockedTitle", &Reward_LockedUI::lockedTitle);
    t.Field("openTruckCollectionButton", &Reward_LockedUI::openTruckCollectionButton);
}

}  // namespace game
