#pragma once

#include "engine/core/event.h"
#include "engine/scene/behaviour.h"

namespace game {

// Beside a lamp of an arena that is lit for all: the sun of the scene stands for it where drawing has to be cheap, and the
// lamp shines on top of that elsewhere.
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
