#include "game/levels/objects/moving/rotate_object.h"

#include "engine/core/time.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void RotateObject::OnStart() { initialRotation_ = GetTransform().Rotation(); }
void RotateObject::OnUpdate() { Turn(Time::Delta()); }
void RotateObject::PreviewUpdate() { Turn(Time::UnscaledDelta()); }
void RotateObject::PreviewReset() { GetTransform().SetRotation(initialRotation_); }

void RotateObject::Turn(float seconds) const {
    const Quat step = Quat::Euler(direction * (speed * seconds)), now = GetTransform().Rotation();
    GetTransform().SetRotation(inWorld ? step * now : now * step);
}

void RotateObject::Describe(Type<RotateObject>& t) {
    t.Name("RotateObject").Base<Behaviour>();
    t.Field("direction", &RotateObject::direction);
    t.Field("speed", &RotateObject::speed);
    t.Field("inWorld", &RotateObject::inWorld);
}

}  // namespace game
