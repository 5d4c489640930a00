#include "game/RuntimeEditor/package_runtime_editor/inspector/base_inspectable_data.h"

#include "engine/types/type.h"

namespace game {

void BaseInspectableData::Describe(engine::Type<BaseInspectableData>& t) { t.Name("BaseInspectableData").Base<Behaviour>(); }

}  // namespace game
