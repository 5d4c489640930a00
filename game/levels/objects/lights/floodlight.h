#pragma once

#include "engine/core/event.h"
#include "engine/scene/behaviour.h"

namespace game {

// Switches off the lamp on its object while the graphics settings ask for low shading. The scene's sun then lights the arena
// alone.
class Floodlight final : public engine::Behaviour {
public:
    void OnEnable() override;
    void OnDisable() override { detailApplied_ = {}; }

    static void Describe(engine::Type<Floodlight>&);

private:
    void Choose();

    engine::Subscription detailApplied_;
};

}  // namespace game
