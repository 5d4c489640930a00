#include "game/framework/scene/layers.h"

#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

Layers& Layers::Instance() {
    static Ref<Layers> known;
    if (!known) known = Find::First<Layers>();
    if (!known) known = &SceneObject::Create("Layers").Add<Layers>();
    return *known;
}

void Layers::Describe(Type<Layers>& t) {
    t.Name("Layers").Base<Behaviour>();
    t.Field("ground", &Layers::ground);
    t.Field("soft", &Layers::soft);
    t.Field("wall", &Layers::wall);
    t.Field("metal", &Layers::metal);
    t.Field("gameCameras", &Layers::gameCameras);
    t.Field("uiCameras", &Layers::uiCameras);
    t.Field("truckBody", &Layers::truckBody);
    t.Field("wheels", &Layers::wheels);
}

}  // namespace game
