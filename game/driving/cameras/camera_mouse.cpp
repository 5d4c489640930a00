#include "game/driving/cameras/camera_mouse.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/physics/body.h"
#include "engine/render/camera.h"
#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/core/player_actions.h"

using namespace engine;

namespace game {

static constexpr float kPullPerPixel = 0.1f;

void CameraMouse::OnLateUpdate() {
    Transform& own = GetTransform();
    if (track && target) {
        const Quat wanted = LookAhead(trackRigidbody.Get(), trackingLead);
        own.SetLocalRotation(Slerp(own.LocalRotation(), wanted, 4 * Time::Delta()));
    } else {
        Look();
    }
    Move();
    if (Input::Pressed(Key::T)) SwitchTracking();
}

void CameraMouse::Look() {
    if (Input::Held(Key::MouseLeft)) {
        const Vec2 pull = Input::MouseDelta() * kPullPerPixel;
        rotationX += (PlayerActions::leftRight.Value() + pull.x) * lookSpeed;
        rotationY = std::clamp(rotationY + (PlayerActions::upDown.Value() + pull.y) * lookSpeed, -90.f, 90.f);
    }
    if (Input::Pressed(Key::R)) rotationZ = 0;
    GetTransform().SetLocalRotation(Quat::Euler({-rotationY, rotationX, rotationZ}));
}

void CameraMouse::Move() {
    Transform& own = GetTransform();
    const Vec3 way = own.Forward() * PlayerActions::upDown.Value() + own.Right() * PlayerActions::leftRight.Value() +
                     own.Up() * PlayerActions::select.Value();
    own.SetPosition(own.Position() + way * moveSpeed);
    if (selectedCamera) selectedCamera->SetFieldOfView(selectedCamera->FieldOfView() + PlayerActions::inOut.Value() * 5);
}

void CameraMouse::SwitchTracking() {
    track = !track;
    if (!track) return;
    for (TruckRoot* truck : Find::All<TruckRoot>()) {
        if (!truck->player || truck->isRemoteProxy || !truck->chassis) continue;
        target = &truck->chassis->GetTransform();
        trackRigidbody = truck->chassis;
        trackingLead = 0.25f;
    }
}

void CameraMouse::Describe(Type<CameraMouse>& t) {
    t.Name("CameraMouse").Base<CameraBase>();
    t.Field("lookSpeed", &CameraMouse::lookSpeed);
    t.Field("moveSpeed", &CameraMouse::moveSpeed);
}

void CameraFree::Describe(Type<CameraFree>& t) { t.Name("CameraFree").Base<CameraBase>(); }

}  // namespace game
