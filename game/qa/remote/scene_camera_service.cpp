// A camera of the tester's own, which flies through the running game while somebody plays:
//     POST /scene-camera/start   /scene-camera/stop    GET /scene-camera/state    pictures: GET /capture?id=...
//     POST /scene-camera/transform {"px":0,"py":5,"pz":-20,"rx":10,"ry":0}        /scene-camera/focus?instanceId=12
//     POST /scene-camera/fly {"forward":5}     /look {"deltaX":10}     /orbit {"deltaX":30}     /zoom {"delta":2}
//     POST /scene-camera/pan {"deltaX":1}      /snap {"axis":"top"}    /draw-distance {"far":2000}
//     POST /scene-camera/projection                                    without perspective, or with it again
//     POST /scene-camera/projection {"orthographic":true,"size":20}    20 metres from the middle to the top
//     POST /scene-camera/ui {"visible":false}                          hides the game's interface, until the camera stops
//     POST /scene-camera/aspect {"width":16,"height":9}                the shape of its pictures. What it looks at: space_service.cpp
#include <algorithm>

#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/hidden.h"
#include "game/framework/qa/test_reset.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/scene_camera.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

using SceneCamera::Running;

struct FreeCamera {
    Ref<Camera> camera;
    Vec3 pivot;  // what it looks at, and orbits round
    float yaw = 0, pitch = 0;
    float aspect = 0;  // 0: like the screen
};
FreeCamera& Free() {
    static FreeCamera& free = *new FreeCamera;
    return free;
}

Transform& Body() { return Running().GetTransform(); }

Json State(const RemoteRequest& = {"GET", "", ""}) {
    const FreeCamera& free = Free();
    if (!free.camera) return Json::Map{{"active", false}};
    const Vec3 at = Body().Position();
    return Json::Map{{"active", true},
                     {"cameraId", free.camera->InstanceId()},
                     {"px", at.x},
                     {"py", at.y},
                     {"pz", at.z},
                     {"rx", free.pitch},
                     {"ry", free.yaw},
                     {"focusPoint", JsonOf(Value(free.pivot))},
                     {"orbitDistance", Distance(at, free.pivot)},
                     {"fieldOfView", free.camera->FieldOfView()},
                     {"near", free.camera->Near()},
                     {"far", free.camera->Far()},
                     {"orthographic", free.camera->HalfHeight() > 0},
                     {"aspect", SceneCamera::Aspect()},
                     {"uiHidden", ui::ScreenIsHidden()},
                     {"renderMode", SceneCamera::RenderMode()}};
}

Json SetAspect(const RemoteRequest& request) {
    Running();
    const double width = request.Number("width"), height = request.Number("height");
    if (width > 0 && height > 0) Free().aspect = float(std::clamp(width / height, 0.1, 10.0));
    return State();
}

void Turn(float yaw, float pitch) {
    FreeCamera& free = Free();
    free.yaw = yaw, free.pitch = std::clamp(pitch, -89.0f, 89.0f);
    Body().SetEulerAngles({free.pitch, free.yaw, 0});
}

// Beside the game's own, and from where that one looks. It is disabled: it draws only when somebody asks for a picture.
Json Start(const RemoteRequest& request) {
    FreeCamera& free = Free();
    if (free.camera) return State();
    free.aspect = 0;
    free.camera = &SceneObject::Create("Snagwire_SceneCamera").Add<Camera>();
    free.camera->GetObject().KeepAcrossLoads();
    free.camera->SetEnabled(false);
    if (const Camera* const main = Camera::Main()) {
        free.camera->TakeSettings(*main);
        free.camera->SetTarget(nullptr);
        Body().SetPosition(main->GetTransform().Position());
        const Vec3 angles = main->GetTransform().EulerAngles();
        Turn(angles.y, angles.x > 180 ? angles.x - 360 : angles.x);
    }
    free.pivot = Body().Position() + Body().Forward() * 10;
    return SetAspect(request);
}

void End() {
    if (Free().camera) Destroy(&Free().camera->GetObject());
    Free().camera = nullptr;
    ui::HideScreen(false);
}
const SnagwireTestResetAttribute reset{"Scene camera", &End};

Json Stop(const RemoteRequest&) {
    End();
    return State();
}

Json SetUiVisible(const RemoteRequest& request) {
    Running();
    ui::HideScreen(!request.Flag("visible"));
    return Json::Map{{"ok", true}, {"uiHidden", ui::ScreenIsHidden()}};
}

Json Place(const RemoteRequest& request) {
    const Vec3 at = Body().Position();
    Body().SetPosition(
        {float(request.Number("px", at.x)), float(request.Number("py", at.y)), float(request.Number("pz", at.z))});
    Turn(float(request.Number("ry", Free().yaw)), float(request.Number("rx", Free().pitch)));
    Free().pivot = Body().Position() + Body().Forward() * 10;
    return State();
}

Json Look(const RemoteRequest& request) {
    Running();
    Turn(Free().yaw + float(request.Number("deltaX")), Free().pitch + float(request.Number("deltaY")));
    return State();
}

Json Fly(const RemoteRequest& request) {
    const Vec3 way = (Body().Forward() * float(request.Number("forward")) + Body().Right() * float(request.Number("right")) +
                      Vec3::Up() * float(request.Number("up"))) *
                     float(request.Number("speed", 1));
    Body().SetPosition(Body().Position() + way);
    Free().pivot += way;
    return State();
}

Json Orbit(const RemoteRequest& request) {
    const float distance = Distance(Body().Position(), Free().pivot);
    Turn(Free().yaw + float(request.Number("deltaX")), Free().pitch + float(request.Number("deltaY")));
    Body().SetPosition(Free().pivot - Body().Forward() * distance);
    return State();
}

Json Pan(const RemoteRequest& request) {
    const Vec3 way = Body().Right() * float(request.Number("deltaX")) + Body().Up() * float(request.Number("deltaY"));
    Body().SetPosition(Body().Position() + way);
    Free().pivot += way;
    return State();
}

// From a side of what it looks at, as far away as before.
Json SnapToAxis(const RemoteRequest& request) {
    static constexpr struct {
        std::string_view name;
        float yaw, pitch;
    } kSides[] = {{"front", 0, 0}, {"back", 180, 0}, {"left", 90, 0}, {"right", -90, 0}, {"top", 0, 89}, {"bottom", 0, -89}};
    const auto side = std::ranges::find(kSides, request.Text("axis", "front"), [](const auto& s) { return s.name; });
    if (side == std::end(kSides)) throw ArgumentError("Unknown axis. There are front, back, left, right, top and bottom");
    const float distance = Distance(Body().Position(), Free().pivot);
    Turn(side->yaw, side->pitch);
    Body().SetPosition(Free().pivot - Body().Forward() * distance);
    return State();
}

Json SetDrawDistance(const RemoteRequest& request) {
    Running().SetFar(float(std::clamp(request.Number("far", 1000), 1.0, 100'000.0)));
    return State();
}

Json SetProjection(const RemoteRequest& request) {
    const bool flat = request.Flag("orthographic", Running().HalfHeight() == 0);
    const double usual = Distance(Body().Position(), Free().pivot) / 2;  // shows as much as before
    Running().SetHalfHeight(flat ? float(std::clamp(request.Number("size", usual), 0.1, 10'000.0)) : 0);
    if (request.Has("fieldOfView")) Running().SetFieldOfView(float(std::clamp(request.Number("fieldOfView"), 1.0, 170.0)));
    return State();
}

// What it looks at stays before it.
Json Zoom(const RemoteRequest& request) {
    constexpr float kNearest = 0.1f;
    const Vec3 way = Body().Forward() * float(request.Number("delta"));
    if (Dot(Free().pivot - Body().Position() - way, Body().Forward()) < kNearest) Free().pivot += way;
    Body().SetPosition(Body().Position() + way);
    return State();
}

// So near that it fills the picture.
Json FocusOn(const RemoteRequest& request) {
    Running();
    const SceneObject& object = ObjectAs<SceneObject>(request.Int("instanceId"));
    float size = 1;
    Free().pivot = object.GetTransform().Position();
    for (const Renderer* renderer : object.GetAll<Renderer>(Where::Below))
        size = std::max(size, Distance(renderer->WorldBounds().centre, Free().pivot) + Length(renderer->WorldBounds().half));
    Body().SetPosition(Free().pivot - Body().Forward() * (std::min(size, 50.0f) * 2));
    return State();
}

const RemoteRoute start{"POST /scene-camera/start", &Start}, stop{"POST /scene-camera/stop", &Stop},
    state{"GET /scene-camera/state", &State}, place{"POST /scene-camera/transform", &Place},
    look{"POST /scene-camera/look", &Look}, fly{"POST /scene-camera/fly", &Fly}, orbit{"POST /scene-camera/orbit", &Orbit},
    zoom{"POST /scene-camera/zoom", &Zoom}, zoomDrag{"POST /scene-camera/zoom-drag", &Zoom},
    focus{"POST /scene-camera/focus", &FocusOn}, pan{"POST /scene-camera/pan", &Pan},
    snap{"POST /scene-camera/snap", &SnapToAxis}, drawDistance{"POST /scene-camera/draw-distance", &SetDrawDistance},
    projection{"POST /scene-camera/projection", &SetProjection}, aspect{"POST /scene-camera/aspect", &SetAspect},
    interface{"POST /scene-camera/ui", &SetUiVisible};

}  // namespace

float SceneCamera::Aspect() {
    const RenderTexture& screen = Graphics::Picture();
    return Free().aspect > 0 ? Free().aspect : float(screen.Width()) / float(screen.Height());
}

Camera* SceneCamera::Active() { return Free().camera.Get(); }

Camera& SceneCamera::Running() {
    if (!Free().camera) throw Error("Scene camera not active: POST /scene-camera/start");
    return *Free().camera;
}

}  // namespace game
