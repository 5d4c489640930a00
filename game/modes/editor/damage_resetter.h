#pragma once

#include "engine/scene/behaviour.h"

namespace game {

// Beside the DamageTarget of a prop: takes its dents out when a test drive ends, and when a run begins again.
class DamageResetter final : public engine::Behaviour {
public:
    void ResetDamage();

    void OnStart() override;

    static void Describe(engine::Type<DamageResetter>&);

private:
    void OnPlayStateChanged(bool playing);
};

}  // namespace game
