#include "game/driving/factory/cameras.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/physics/body.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/camera_follow.h"
#include "game/driving/cameras/camera_look_at.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/cameras/camera_smooth_look.h"
#include "game/driving/cameras/camera_static.h"
#include "game/driving/cameras/settings.h"
#include "game/driving/effects/volumetric_dust.h"
#include "game/framework/scene/layers.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game::Generator {

static std::vector<CameraContainer> cameraList;  // in the order of their registration
static Ref<CameraBase> currentCamera;
static float viewDistance = 0;  // 0: each camera's own far distance

// ---- Making them

static void Limit(Camera& camera) {
    constexpr float kFar = 800;  // the default of new cameras
    auto distances = Quality::GetLayerCullDistances();
    if (viewDistance > 0) {
        const auto ofLevel = Cameras::BuildCullDistances(viewDistance);
        for (std::size_t i = 0; i < distances.size(); i++)
            if (ofLevel[i] > 0) distances[i] = distances[i] > 0 ? std::min(distances[i], ofLevel[i]) : ofLevel[i];
        camera.SetFar(viewDistance);
    } else camera.SetFar(kFar);
    camera.SetCullDistances(distances);
}

void Cameras::SetViewDistance(float metres) {
    viewDistance = metres;
    for (const CameraContainer& known : cameraList)
        if (known.camera && known.camera->selectedCamera) Limit(*known.camera->selectedCamera);
}

template <class T> static T& Create(std::string name, Transform* parent = nullptr) {
    SceneObject& object = Assets::Instantiate("Objects/camera", parent);
    object.SetName(std::move(name));
    T& camera = object.Add<T>();
    camera.selectedCamera->SetMask(Layers::Instance().gameCameras);
    Limit(*camera.selectedCamera);
    VolumetricWheelDust::EquipCamera(*camera.selectedCamera);
    camera.Show(false);
    return camera;
}

CameraRotate& Cameras::CreateRotate(std::string displayName, Object& owner, Transform& target, bool playerCanUse) {
    auto& camera = Create<CameraRotate>(displayName + "_CameraRotate" + target.Name());
    camera.target = &target;
    camera.distance = 7;
    camera.defaultFov = camera.originalFov = 60;
    camera.y = camera.idealYAngle = 15;
    camera.rotateXSpeed = 0.05f;
    camera.autoRotate = true;
    AddCamera(std::move(displayName), owner, camera, playerCanUse);
    return camera;
}

CameraStatic& Cameras::CreateStatic(std::string displayName, Object& owner, Transform* parent, float fieldOfView,
                                    bool playerCanUse) {
    auto& camera = Create<CameraStatic>("CameraStatic" + (parent ? parent->Name() : ""), parent);
    camera.GetTransform().SetLocalPose({}, {});
    camera.selectedCamera->SetFieldOfView(fieldOfView);
    camera.Init();
    AddCamera(std::move(displayName), owner, camera, playerCanUse);
    return camera;
}

CameraLookAt& Cameras::CreateLookAt(std::string displayName, Object& owner, Transform& target, int groupNumber,
                                    Vec3 position, bool playerCanUse) {
    auto& camera = Create<CameraLookAt>("CameraLookAt" + target.Name());
    camera.GetTransform().SetPosition(position);
    camera.target = &target;
    camera.groupNumber = groupNumber;
    AddCamera(std::move(displayName), owner, camera, playerCanUse);
    return camera;
}

CameraLookAtGroup& Cameras::CreateLookAtGroup(std::string displayName, Object& owner, Transform& target, int groupNumber,
                                              bool playerCanUse) {
    auto& group = SceneObject::Create("CameraLookAtGroup" + std::to_string(groupNumber)).Add<CameraLookAtGroup>();
    group.target = &target;
    group.groupNumber = groupNumber;
    for (const CameraContainer& known : cameraList)
        if (auto* camera = dynamic_cast<CameraLookAt*>(known.camera.Get()); camera && camera->groupNumber == groupNumber)
            group.cameras.push_back(camera);
    AddCamera(std::move(displayName), owner, group, playerCanUse);
    return group;
}

CameraFollow& Cameras::CreateFollow(std::string displayName, Object& owner, Body& target, bool playerCanUse) {
    auto& camera = Create<CameraFollow>("CameraFollow" + target.Name());
    camera.target = &target.GetTransform();
    camera.parentRigidbody = &target;
    const SettingsCamera& tuning = Settings::Instance().cameras;
    camera.lerpToTarget = tuning.lerpToTarget;
    camera.lerpTargetDamping = tuning.lerpTargetDamping;
    camera.distance = tuning.distance;
    camera.height = tuning.height;
    camera.heightDamping = tuning.heightDamping;
    camera.lookAtHeight = tuning.lookAtHeight;
    camera.freeRotation = tuning.freeRotation;
    camera.velocityThresholdRotate = tuning.velocityRotationThreshold;
    AddCamera(std::move(displayName), owner, camera, playerCanUse);
    return camera;
}

CameraSmoothLookFrame& Cameras::CreateLookFrame(std::string displayName, Object& owner, Transform& lookAtTarget,
                                                Transform& frameTarget, Body& tracked, bool playerCanUse) {
    auto& camera = Create<CameraSmoothLookFrame>("CameraSmoothLookFrame" + lookAtTarget.Name());
    camera.lookAtTarget = &lookAtTarget;
    camera.target = &frameTarget;
    camera.trackRigidbody = &tracked;
    AddCamera(std::move(displayName), owner, camera, playerCanUse);
    return camera;
}

std::array<float, 32> Cameras::BuildCullDistances(float viewDistance) {
    std::array<float, 32> distances{};
    for (const std::size_t layer : {0, 6, 7, 10, 11, 13, 14, 16, 19}) distances[layer] = viewDistance;
    for (const std::size_t layer : {17, 18, 22, 31}) distances[layer] = 0.6f * viewDistance;
    for (const std::size_t layer : {12, 15, 21, 24, 25, 27}) distances[layer] = 0.3f * viewDistance;
    return distances;
}

void Cameras::AddCamera(std::string name, Object& owner, CameraBase& camera, bool playerCanUse) {
    Remove(name);
    camera.displayName = name;
    if (camera.selectedCamera) camera.selectedCamera->SetReduced(playerCanUse);
    cameraList.push_back({&owner, &camera, std::move(name), playerCanUse});
}

// ---- Switching

CameraBase* Cameras::Find(std::string_view name) {
    const auto found = std::ranges::find(cameraList, name, &CameraContainer::name);
    return found == cameraList.end() ? nullptr : found->camera.Get();
}

Transform* Cameras::EnableCamera(std::string_view name) {
    std::erase_if(cameraList, [](const CameraContainer& known) {
        return !known.camera;
    });  // cameras that were destroyed with their scene
    CameraBase* const next = Find(name);
    if (!next) return nullptr;
    for (const CameraContainer& other : cameraList)
        if (other.camera.Get() != next) other.camera->Show(false);
    currentCamera = next;
    next->Show(true);
    if (!next->target) {
        Transform& ahead = SceneObject::Create("CameraTarget", &next->GetTransform()).GetTransform();
        ahead.SetLocalPosition({0, 0, 25});
        next->target = &ahead;
    }
    return next->target.Get();
}

void Cameras::DisableCamera(std::string_view name) {
    if (CameraBase* camera = Find(name)) camera->Show(false);
}

CameraBase* Cameras::CurrentCamera() { return currentCamera.Get(); }
Camera* Cameras::CurrentRenderCamera() { return currentCamera ? currentCamera->selectedCamera.Get() : nullptr; }

std::vector<std::string> Cameras::GetCameras(const Object& owner, bool filterNonPlayerUsable) {
    std::vector<std::string> names;
    for (const CameraContainer& known : cameraList)
        if (known.owner.Get() == &owner && (known.playerCanUse || !filterNonPlayerUsable)) names.push_back(known.name);
    return names;
}

void Cameras::SetFollow(const Object& owner, bool freeRotation, Transform& target, float smoothTime) {
    for (const CameraContainer& known : cameraList)
        if (auto* camera = dynamic_cast<CameraFollow*>(known.camera.Get()); camera && known.owner.Get() == &owner)
            camera->SetFollowTarget(&target, freeRotation, smoothTime);
}

void Cameras::SetLookAtTransform(Transform& target) {
    for (const CameraContainer& known : cameraList)
        if (known.playerCanUse && known.camera) known.camera->SetLookAtTransform(target);
}

// ---- Clearing away

template <class Test> static void RemoveIf(Test test) {
    std::vector<Ref<CameraBase>> removed;
    std::erase_if(cameraList, [&](const CameraContainer& known) {
        const bool goes = test(known);
        if (goes) removed.push_back(known.camera);
        return goes;
    });
    for (const Ref<CameraBase>& camera : removed)
        if (camera) DestroyNow(&camera->GetObject());
}

void Cameras::Remove(std::string_view name) {
    RemoveIf([name](const CameraContainer& known) { return known.name == name; });
}
void Cameras::ClearAllFromOwner(const Object& owner) {
    RemoveIf([&owner](const CameraContainer& known) { return known.owner.Id() == ObjectRef(&owner).Id(); });
}
void Cameras::ClearAll() {
    RemoveIf([](const CameraContainer&) { return true; });
}

}  // namespace game::Generator
