#include "game/driving/damage/damage_controller.h"

#include "engine/types/type.h"

namespace game {

void DamageController::Describe(engine::Type<DamageController>& t) { t.Name("DamageController").Base<Behaviour>(); }

}  // namespace game
