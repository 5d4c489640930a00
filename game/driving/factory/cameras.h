#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/object.h"

namespace engine {
class Body;
class Camera;
class Transform;
}  // namespace engine

namespace game {
class CameraBase;
class CameraFollow;
class CameraLookAt;
class CameraLookAtGroup;
class CameraRotate;
class CameraSmoothLookFrame;
class CameraStatic;
}  // namespace game

namespace game::Generator {

struct CameraContainer {
    engine::Ref<engine::Object> owner;  // the truck, mode or menu that asked for it
    engine::Ref<CameraBase> camera;
    std::string name;
    bool playerCanUse;
};

// The cameras of a mode, of which one is on. Names are good for all owners: who registers a name again ends the camera that
// had it. What is created starts switched off, with the values of its class; set others before you enable it.
struct Cameras {
    using Object = engine::Object;
    using Transform = engine::Transform;

    // This camera orbits the target, from 7 m away at first.
    static CameraRotate& CreateRotate(std::string displayName, Object& owner, Transform& target, bool playerCanUse);
    // This camera stays where it is, or rides on a parent.
    static CameraStatic& CreateStatic(std::string displayName, Object& owner, Transform* parent, float fieldOfView,
                                      bool playerCanUse);
    static CameraLookAt& CreateLookAt(std::string displayName, Object& owner, Transform& target, int groupNumber,
                                      engine::Vec3 position, bool playerCanUse);
    // Cuts between the look-at cameras that are in the group at that moment, whoever owns them.
    static CameraLookAtGroup& CreateLookAtGroup(std::string displayName, Object& owner, Transform& target, int groupNumber,
                                                bool playerCanUse);
    static CameraFollow& CreateFollow(std::string displayName, Object& owner, engine::Body& target, bool playerCanUse);
    // Keeps frameTarget between itself and lookAtTarget.
    static CameraSmoothLookFrame& CreateLookFrame(std::string displayName, Object& owner, Transform& lookAtTarget,
                                                  Transform& frameTarget, engine::Body& tracked, bool playerCanUse);

    // How far a level may be seen, by the cameras that are there and by those to come. 0: as far as they see.
    static void SetViewDistance(float metres);
    // How far each layer is drawn: small things vanish sooner
    static std::array<float, 32> BuildCullDistances(float viewDistance);

    static void AddCamera(std::string name, Object& owner, CameraBase&, bool playerCanUse);

    // Switches to it, and gives what it looks at. nullptr: there is none of this name, and nothing changes.
    static Transform* EnableCamera(std::string_view name);
    static void DisableCamera(std::string_view name);
    static CameraBase* Find(std::string_view name);  // nullptr: there is none
    static CameraBase* CurrentCamera();  // the camera that was enabled last; nullptr: there is none, or it was destroyed
    static engine::Camera* CurrentRenderCamera();
    // Names of the cameras, in the order of their registration
    static std::vector<std::string> GetCameras(const Object& owner, bool filterNonPlayerUsable);

    static void SetFollow(const Object& owner, bool freeRotation, Transform& target,
                          float smoothTime);     // sets all cameras that follow something
    static void SetLookAtTransform(Transform&);  // sets all cameras that players can choose

    static void Remove(std::string_view name);
    static void ClearAllFromOwner(const Object&);
    static void ClearAll();
};

}  // namespace game::Generator
