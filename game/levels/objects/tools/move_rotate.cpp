#include "game/levels/objects/tools/move_rotate.h"

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/physics/body.h"
#include "engine/render/camera.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/editor/viewport/selection.h"
#include "game/editor/viewport/view_camera.h"

using namespace engine;
using namespace game;

namespace game {
namespace {

Task<> ProvideHandles() {
    if (const Camera* const camera = ViewCamera::Active()) Log::Info(std::string(camera->GetObject().Name()));
    if (!Find::First<MoveRotateObject>())
        Assets::Instantiate("RuntimeEditor/Common/Prefab/Handles/ObjectMoveRotateControls");
    co_await NextFrame();
}

Task<> KeepSelected(Ref<SceneObject> object) {
    Selection::SelectObject(object.Get());
    while (object && Selection::FirstSelected() == object.Get()) co_await NextFrame();
}

// Slows the body down until something else takes hold of it.
Task<> Damp(Ref<Body> body) {
    for (; body && body->Mass() == 1 && !body->UsesGravity(); co_await NextFrame())
        body->SetVelocity(body->Velocity() / 2), body->SetSpin(body->Spin() / 2);
}

}  // namespace

Task<> MoveRotateObject::SelectObject(Ref<SceneObject> object) {
    co_await ProvideHandles();
    co_await KeepSelected(object);
}

Task<> MoveRotateObject::SelectRigidbody(Ref<Behaviour> onBody) {
    co_await ProvideHandles();
    const Ref<Body> body = onBody->Get<Body>();
    const float mass = body->Mass();
    const bool falls = body->UsesGravity();
    body->SetMass(1), body->SetUsesGravity(false);
    Routine damping = onBody->StartRoutine(Damp(body));
    co_await KeepSelected(&body->GetObject());
    damping.Stop();
    if (body) body->SetMass(mass), body->SetUsesGravity(falls);
}

void MoveRotateObject::OnClose() { Selection::ClearSelection(); }

void MoveRotateObject::Describe(Type<MoveRotateObject>& t) {
    t.Name("MoveRotateObject").Base<Behaviour>();
    t.Method("OnClose", &MoveRotateObject::OnClose);
}

}  // namespace game
