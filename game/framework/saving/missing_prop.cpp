#include "game/framework/saving/missing_prop.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {

void MissingProp::Keep(const PropertyMaps& maps) {
    for (const auto& [guid, values] : maps)
        for (const auto& [key, value] : values) propertyMaps[guid][key] = value;
}

void MissingProp::Describe(Type<MissingProp>& t) {
    t.Name("VYRGames.RuntimeEditor.MissingProp").Base<Behaviour>();
    t.Field("m_propertyMaps", &MissingProp::propertyMaps);
}

}  // namespace game
