#include "game/driving/cameras/camera_look_at.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/render/camera.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

static float DistanceTo(const Transform& target, const CameraBase& camera) {
    return Distance(camera.GetTransform().Position(), target.Position());
}

// ---- One camera

float CameraLookAt::GetFov() const {
    const float nearness = (maxDistance - DistanceTo(*target, *this)) / maxDistance;
    return std::clamp(nearness * fieldOfViewEnd, fieldOfViewStart, fieldOfViewEnd);
}

Quat CameraLookAt::GetRotation() const { return LookAhead(trackRigidbody.Get(), trackingLead); }

void CameraLookAt::Show(bool shown) {
    if (shown && target) {
        if (selectedCamera && maxDistance != 0) selectedCamera->SetFieldOfView(GetFov());
        GetTransform().SetRotation(GetRotation());
    }
    CameraBase::Show(shown);
}

void CameraLookAt::OnLateUpdate() {
    if (!target) return;
    const float seconds = Time::Delta();
    GetTransform().SetRotation(Slerp(GetTransform().Rotation(), GetRotation(), seconds * damping));
    if (fieldOfView && maxDistance != 0 && selectedCamera)
        selectedCamera->SetFieldOfView(Lerp(selectedCamera->FieldOfView(), GetFov(), seconds * fieldOfViewDamping));
}

void CameraLookAt::Describe(Type<CameraLookAt>& t) {
    t.Name("CameraLookAt").Base<CameraBase>();
    t.Field("groupNumber", &CameraLookAt::groupNumber);
    t.Field("damping", &CameraLookAt::damping);
    t.Field("fieldOfView", &CameraLookAt::fieldOfView);
    t.Field("fieldOfViewStart", &CameraLookAt::fieldOfViewStart);
    t.Field("fieldOfViewEnd", &CameraLookAt::fieldOfViewEnd);
    t.Field("fieldOfViewDamping", &CameraLookAt::fieldOfViewDamping);
    t.Field("maxDistance", &CameraLookAt::maxDistance);
    t.Field("trackRigidbody", &CameraLookAt::trackRigidbody);
    t.Field("trackingLead", &CameraLookAt::trackingLead);
}

// ---- The group

void CameraLookAtGroup::Show(bool shown) {
    CameraBase::Show(shown);
    CancelCalls(&CameraLookAtGroup::ManualUpdate);
    if (shown) {
        FindCamera();
        if (!currentCamera) return;
        currentCamera->Show(true);
        Call(&CameraLookAtGroup::ManualUpdate, 1, minimumCameraTime);
    } else {
        for (const Ref<CameraLookAt>& camera : cameras)
            if (camera) camera->Show(false);
    }
}

void CameraLookAtGroup::ManualUpdate() {
    if (Enabled()) FindCamera();
}

CameraLookAt* CameraLookAtGroup::Nearest() const {
    CameraLookAt* nearest = nullptr;
    for (const Ref<CameraLookAt>& camera : cameras)
        if (camera && (!nearest || DistanceTo(*target, *camera) < DistanceTo(*target, *nearest))) nearest = camera.Get();
    return nearest;
}

void CameraLookAtGroup::FindCamera() {
    CameraLookAt* const nearest = target ? Nearest() : nullptr;
    if (!nearest || nearest->Shown()) return;
    const float gain =
        currentCamera ? std::abs(DistanceTo(*target, *currentCamera) - DistanceTo(*target, *nearest)) : kInfinity;
    if (gain > minimumCameraDistance) SetCamera(*nearest);
}

void CameraLookAtGroup::SetCamera(CameraLookAt& next) {
    for (const Ref<CameraLookAt>& camera : cameras)
        if (camera) camera->Show(false);
    next.Show(true);
    currentCamera = &next;
    selectedCamera = next.selectedCamera;
}

void CameraLookAtGroup::SetLookAtRigidbody(Body& body) { Aim(body.GetTransform(), &body); }
void CameraLookAtGroup::SetLookAtTransform(Transform& next) { Aim(next, nullptr); }
void CameraLookAtGroup::Aim(Transform& next, Body* body) {
    target = &next;
    for (const Ref<CameraLookAt>& camera : cameras) {
        if (!camera) continue;
        camera->target = &next;
        camera->trackRigidbody = body;
    }
}

void CameraLookAtGroup::Describe(Type<CameraLookAtGroup>& t) { t.Name("CameraLookAtGroup").Base<CameraBase>(); }

}  // namespace game
