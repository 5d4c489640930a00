#include "game/framework/rendering/layer_single.h"

#include "engine/types/type.h"

namespace game {

void LayerSingle::Describe(engine::Type<LayerSingle>& t) {
    t.Name("VYRFramework.LayerSingle").Storable();
    t.Field("m_value", &LayerSingle::value);
}

}  // namespace game
