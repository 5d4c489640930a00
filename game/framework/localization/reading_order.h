#pragma once

#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "game/framework/localization/language_info.h"

namespace game {

// In languages that are read from the right, the direct children of its object stand the other way round, since templates
// place them for English. Where a layout group places them, they change their order.
class ReadingOrder final : public engine::Behaviour {
public:
    void OnAwake() override;
    static void Describe(engine::Type<ReadingOrder>&);

private:
    void Follow();

    bool isFromRight_ = false;
    engine::Subscription language_;
};

}  // namespace game
