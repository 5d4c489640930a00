#include "game/driving/tricks/trick_collision.h"

#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/tricks/trick_settings.h"
#include "game/driving/tricks/tricks.h"

using namespace engine;

namespace game {

void TrickCollision::Report(const Collider& by, float strength) const {
    if (TrickMachine* machine = TrickMachineOwner::Find(by))
        machine->damage.Set(*machine, trickMultiplier * strength * TrickSettings::Instance().damageMultiplier, InstanceId());
}

void TrickCollision::OnCollisionEnter(const Collision& collision) {
    static const uint32_t worthless = Layers::Mask({"SoftNoDrive", "TruckAction", "Wheel"});
    if (!(worthless >> collision.own.GetObject().Layer() & 1)) Report(collision.other, Length(collision.relativeVelocity));
}

void TrickCollision::Describe(Type<TrickCollision>& t) {
    t.Name("TrickCollision").Base<Behaviour>();
    t.Field("trickMultiplier", &TrickCollision::trickMultiplier);
}

}  // namespace game
