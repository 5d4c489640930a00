#include "game/driving/parts/gadget.h"

#include "engine/core/time.h"
#include "engine/render/particles.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void Gadget::Switch(bool on) {
    isOn_ = on;
    for (ParticleSystem* system : GetAll<ParticleSystem>(Where::Below)) system->Settings().emits = on;
    if (lamps) lamps->SetActive(on);
}

void Gadget::OnUpdate() {
    if (!isOn_ || !lamps) return;
    Transform& place = lamps->GetTransform();
    place.SetLocalRotation(Quat::AngleAxis(turnSpeed * Time::Delta(), Vec3::Up()) * place.LocalRotation());
}

void Gadget::Describe(Type<Gadget>& t) {
    t.Name("Gadget").Base<Behaviour>();
    t.Field("lamps", &Gadget::lamps);
    t.Field("turnSpeed", &Gadget::turnSpeed);
    t.Method("Switch", &Gadget::Switch).Takes({"on"});
}

}  // namespace game
