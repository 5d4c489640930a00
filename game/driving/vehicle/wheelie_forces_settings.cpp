#include "game/driving/vehicle/wheelie_forces_settings.h"

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void WheelieForcesSettings::OnAwake() {
    instance_ = this;
    GetObject().KeepAcrossLoads();
}

void WheelieForcesSettings::Describe(Type<WheelieForcesSettings>& t) {
    t.Name("WheelieForcesSettings").Base<Behaviour>();
    t.Field("horsepowerModifierCurve", &WheelieForcesSettings::horsepowerModifierCurve);
}

}  // namespace game
