#pragma once

#include <functional>
#include <string>

#include "engine/scene/behaviour.h"
#include "game/framework/ui/canvas_names.h"

namespace game {

// Takes the place of a locked area's rows on a canvas.
class Reward_LockedUI final : public engine::Behaviour {
public:
    engine::Ref<canvas::Label> lockedTitle;
    engine::Ref<canvas::Button> openTruckCollectionButton;

    void InitializeLockedUI(std::string message, std::function<void()> onClick = {});

    static void Describe(engine::Type<Reward_LockedUI>&);
};

}  // namespace game
