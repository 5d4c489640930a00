#pragma once

#include <functional>
#include <string>

#include "engine/scene/behaviour.h"
#include "game/framework/ui/canvas_names.h"

namespace game {

// What a locked area shows on a canvas in place of its rows.
class Reward_LockedUI final : public engine::Behaviour {
public:
    engine::Ref<canvas::Label> lockedTitle;
    engine::Ref<canvas::Button> openTruckCollectionButton;

    void InitializeLockedUI(std::string message, std::function<void()> onClick = {});

    static void Describe(engine::Type<Reward_LockedUI>&);
};

}  // namespace game
