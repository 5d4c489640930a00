#include "game/ui/garage/truck_reward.h"

#include "engine/types/type.h"

namespace game {

void TruckReward::Describe(engine::Type<TruckReward>& t) { t.Name("TruckReward").Base<Behaviour>(); }

void Reward_CustomSuspension::Describe(engine::Type<Reward_CustomSuspension>& t) {
    t.Name("Reward_CustomSuspension").Base<TruckReward>();
}

}  // namespace game
