#include "game/levels/objects/lights/floodlight.h"

#include "engine/render/graphics.h"
#include "engine/render/light.h"
#include "engine/types/type.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {

void Floodlight::OnEnable() {
    detailApplied_ = Quality::OnDetailApplied.Add([this] { Choose(); });
    Choose();
}

void Floodlight::Choose() { Get<Light>()->SetEnabled(Graphics::InUse().shading != Shading::Low); }

void Floodlight::Describe(Type<Floodlight>& t) { t.Name("Floodlight").Base<Behaviour>(); }

}  // namespace game
