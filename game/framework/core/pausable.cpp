#include "game/framework/core/pausable.h"

#include "engine/types/type.h"

namespace game {

void Pausable::Describe(engine::Type<Pausable>& t) { t.Name("Pausable").Base<Behaviour>(); }

}  // namespace game
