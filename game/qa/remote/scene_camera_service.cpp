// A camera of the tester's own, which flies through the running game while somebody plays:
//     POST /scene-camera/start   /scene-camera/stop    GET /scene-camera/state    pictures: GET /capture?id=...
//     POST /scene-camera/transform {"px":0,"py":5,"pz":-20,"rx":10,"ry":0}        it glides there
//     POST /scene-camera/fly {"forward":10}   half a metre each      /zoom {"delta":2}: metres     /focus?instanceId=12
//     POST /scene-camera/look {"deltaX":10}   and /orbit, /pan: as far as a mouse went, to the right and up
//     POST /scene-camera/snap {"axis":"top"}  /draw-distance {"far":2000}
//     POST /scene-camera/projection                                    without perspective, or with it again
//     POST /scene-camera/projection {"orthographic":true,"size":20}    20 metres from the middle to the top
//     POST /scene-camera/ui {"visible":false}                          hides the game's interface, until the camera stops
//     POST /scene-camera/aspect {"width":16,"height":9}                the shape of its pictures. What it looks at: space_service.cpp
#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/turns.h"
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

// for each pixel of the mouse: how far it turns, and how far it moves as a share of the distance
constexpr float kDegrees = 0.3f, kShare = 0.01f;
constexpr float kNearest = 0.1f, kUsual = 5;   // metres to what the camera looks at
constexpr float kNear = 0.05f, kFar = 10'000;  // metres; the camera sees farther than the game's own

struct FreeCamera {
    Ref<Camera> camera;
    Vec3 pivot;  // the point that the camera looks at and orbits
    float distance = kUsual;
    float yaw = 0, pitch = 0;
    float aspect = 0;  // 0: like the screen
    bool grid = true;  // whether the tester's program draws one

    struct Place {
        Vec3 position;
        float yaw, pitch;
    };
    std::optional<Place> goal;  // where the camera is gliding to
    Subscription gliding;
};
FreeCamera& Free() {
    static FreeCamera& free = *new FreeCamera;
    return free;
}

Transform& Body() { return Running().GetTransform(); }

Json::Map State() {
    const FreeCamera& free = Free();
    if (!free.camera) return {{"active", false}};
    return {{"active", true},
            {"cameraId", free.camera->InstanceId()},
            {"position", JsonOf(Value(Body().Position()))},
            {"rotation", JsonOf(Value(Body().EulerAngles()))},
            {"focusPoint", JsonOf(Value(free.pivot))},
            {"orbitDistance", free.distance},
            {"fov", free.camera->FieldOfView()},
            {"near", free.camera->Near()},
            {"far", free.camera->Far()},
            {"orthographic", free.camera->HalfHeight() > 0},
            {"gridEnabled", free.grid},
            {"aspect", SceneCamera::Aspect()},
            {"uiHidden", ui::ScreenIsHidden()},
            {"renderMode", SceneCamera::RenderMode()},
            {"supportedRenderModes", SceneCamera::RenderModes()}};
}
Json GetState(const RemoteRequest&) { return State(); }
Json Done() { return State().Set("ok", true); }

Json SetAspect(const RemoteRequest& request) {
    Running();
    const double width = request.Number("width"), height = request.Number("height");
    if (width > 0 && height > 0) Free().aspect = float(std::clamp(width / height, 0.1, 10.0));
    return Done();
}

void Turn(float yaw, float pitch) {
    FreeCamera& free = Free();
    free.yaw = yaw, free.pitch = std::clamp(pitch, -89.0f, 89.0f);
    Body().SetEulerAngles({free.pitch, free.yaw, 0});
}
void TurnBy(const RemoteRequest& request) {  // degrees to the right and up, from the request
    Turn(Free().yaw + float(request.Number("deltaX")) * kDegrees, Free().pitch - float(request.Number("deltaY")) * kDegrees);
}
void LookAhead() { Free().pivot = Body().Position() + Body().Forward() * Free().distance; }
void StandBefore() { Body().SetPosition(Free().pivot - Body().Forward() * Free().distance); }

// Creates the camera, at the place of the game's own. It stays disabled, and only draws when somebody asks for a picture.
Json Start(const RemoteRequest& request) {
    FreeCamera& free = Free();
    if (free.camera) return State().Set("ok", true).Set("message", "Scene camera already active");
    free.aspect = 0, free.distance = kUsual;
    free.camera = &SceneObject::Create("Snagwire_SceneCamera").Add<Camera>();
    free.camera->GetObject().KeepAcrossLoads();
    free.camera->SetEnabled(false);
    if (const Camera* const main = Camera::Main()) {
        free.camera->TakeSettings(*main);
        free.camera->SetTarget(nullptr);
        Body().SetPosition(main->GetTransform().Position());
        const Vec3 angles = main->GetTransform().EulerAngles();
        Turn(angles.y, angles.x > 180 ? angles.x - 360 : angles.x);
    } else {
        Body().SetPosition({0, 5, -10});
        Turn(0, 27);
    }
    free.camera->SetNear(kNear), free.camera->SetFar(kFar);
    LookAhead();
    return SetAspect(request);
}

void End() {
    if (Free().camera) Destroy(&Free().camera->GetObject());
    Free().camera = nullptr;
    Free().goal.reset(), Free().gliding.End();
    ui::HideScreen(false);
}
const SnagwireTestResetAttribute reset{"Scene camera", &End};

Json Stop(const RemoteRequest&) {
    End();
    return Done();
}

Json SetGrid(const RemoteRequest& request) {
    Free().grid = request.Flag("enabled", true);
    return Done();
}

Json SetUiVisible(const RemoteRequest& request) {
    Running();
    ui::HideScreen(!request.Flag("visible"));
    return Json::Map{{"ok", true}, {"uiHidden", ui::ScreenIsHidden()}};
}

// Glides to its goal. From far away it first jumps to within 15 metres, and likewise for turns.
void Glide() {
    constexpr float kRate = 8, kFarthest = 15, kWidest = 90, kThere = 0.01f;  // share each second; metres; degrees; metres
    FreeCamera& free = Free();
    if (!free.camera || !free.goal) return free.gliding.End();
    const FreeCamera::Place goal = *free.goal;
    const Vec3 way = goal.position - Body().Position();
    const float left = Length(way), part = 1 - std::exp(-kRate * float(Time::UnscaledDelta()));
    const Vec3 from = left > kFarthest ? goal.position - way * (kFarthest / left) : Body().Position();
    const float turn = std::clamp(DeltaAngle(free.yaw, goal.yaw), -kWidest, kWidest), tilt = goal.pitch - free.pitch;
    Body().SetPosition(Lerp(from, goal.position, part));
    Turn(goal.yaw - turn * (1 - part), goal.pitch - tilt * (1 - part));
    if (Distance(Body().Position(), goal.position) > kThere) return;
    Body().SetPosition(goal.position);
    Turn(goal.yaw, goal.pitch);
    free.goal.reset(), free.gliding.End();
}

Json UpdateTransform(const RemoteRequest& request) {
    FreeCamera& free = Free();
    const Vec3 at = Body().Position();
    const auto part = [&](const char* key, float now) { return float(request.Number(key, now)); };
    free.goal = {{part("px", at.x), part("py", at.y), part("pz", at.z)},
                 part("ry", free.yaw),
                 std::clamp(DeltaAngle(0, part("rx", free.pitch)), -89.0f, 89.0f)};
    free.pivot = free.goal->position + Quat::Euler({free.goal->pitch, free.goal->yaw, 0}) * Vec3(0, 0, free.distance);
    free.gliding = Loop::Add(Turns::kTesters, &Glide);
    return Done();
}

Json Look(const RemoteRequest& request) {
    Running();
    TurnBy(request);
    return Done();
}

// Turns place and view together, since the camera may have looked away from the point before.
Json Orbit(const RemoteRequest& request) {
    const Vec3 pivot = Free().pivot, own = Inverse(Body().Rotation()) * (Body().Position() - pivot);
    Free().distance = Length(own);
    TurnBy(request);
    Body().SetPosition(pivot + Body().Rotation() * own);
    return Done();
}

Json Fly(const RemoteRequest& request) {
    const Vec3 way = Body().Forward() * float(request.Number("forward")) + Body().Right() * float(request.Number("right")) +
                     Vec3::Up() * float(request.Number("up"));
    Body().SetPosition(Body().Position() + way * float(request.Number("speed", 1) * 0.5));
    LookAhead();
    return Done();
}

// Moves the camera so that the scene follows the mouse.
Json Pan(const RemoteRequest& request) {
    const Vec3 way = (Body().Right() * float(request.Number("deltaX")) + Body().Up() * float(request.Number("deltaY"))) *
                     (-kShare * Free().distance);
    Body().SetPosition(Body().Position() + way);
    Free().pivot += way;
    return Done();
}

// Looks at the same point from one of its sides, from as far away as before.
Json SnapToAxis(const RemoteRequest& request) {
    static constexpr struct {
        std::string_view name;
        float yaw, pitch;
    } kSides[] = {{"front", 0, 0}, {"back", 180, 0}, {"left", 90, 0}, {"right", -90, 0}, {"top", 0, 89}, {"bottom", 0, -89}};
    std::string axis = request.Text("axis", "front");
    std::ranges::transform(axis, axis.begin(), [](char c) { return char(std::tolower(uint8_t(c))); });
    const auto side = std::ranges::find(kSides, axis, [](const auto& s) { return s.name; });
    if (side == std::end(kSides)) throw ArgumentError("Unknown axis. There are front, back, left, right, top and bottom");
    Running();
    Turn(side->yaw, side->pitch);
    StandBefore();
    return Done();
}

Json SetDrawDistance(const RemoteRequest& request) {
    Running().SetFar(float(std::clamp(request.Number("far", 1000), 10.0, 100'000.0)));
    return Done();
}

Json SetProjection(const RemoteRequest& request) {
    const bool flat = request.Flag("orthographic", Running().HalfHeight() == 0);
    const double usual = Free().distance * 0.5;  // half the height that was visible before
    Running().SetHalfHeight(flat ? float(std::clamp(request.Number("size", usual), 0.1, 10'000.0)) : 0);
    if (request.Has("fieldOfView")) Running().SetFieldOfView(float(std::clamp(request.Number("fieldOfView"), 1.0, 170.0)));
    return Done();
}

// Moves forwards or back. The point that the camera looks at moves along if it would come too close.
Json Zoom(const RemoteRequest& request) {
    const Vec3 way = Body().Forward() * float(request.Number("delta"));
    if (Dot(Free().pivot - Body().Position() - way, Body().Forward()) < kNearest) Free().pivot += way;
    Body().SetPosition(Body().Position() + way);
    Free().distance = Distance(Body().Position(), Free().pivot);
    return Done();
}

// Moves so near that the thing fills the picture, seen from where the camera stood.
Json FocusOn(const RemoteRequest& request) {
    Running();
    const SceneObject& object = ObjectAs<SceneObject>(request.Int("instanceId"));
    Bounds all{object.GetTransform().Position(), {}};
    for (const Renderer* renderer : object.GetAll<Renderer>(Where::Below)) all.Include(renderer->WorldBounds());
    Free().pivot = all.centre;
    Free().distance = std::max(Length(all.half), 0.5f) * 2.5f;
    if (const Vec3 way = all.centre - Body().Position(); Length(way) > 0.001f) {
        const Vec3 to = way / Length(way);
        Turn(std::atan2(to.x, to.z) / kRadians, -std::asin(std::clamp(to.y, -1.0f, 1.0f)) / kRadians);
    }
    StandBefore();
    return Done();
}

const RemoteRoute start{"POST /scene-camera/start", &Start}, stop{"POST /scene-camera/stop", &Stop},
    state{"GET /scene-camera/state", &GetState}, place{"POST /scene-camera/transform", &UpdateTransform},
    grid{"POST /scene-camera/grid", &SetGrid}, look{"POST /scene-camera/look", &Look}, fly{"POST /scene-camera/fly", &Fly},
    orbit{"POST /scene-camera/orbit", &Orbit}, zoom{"POST /scene-camera/zoom", &Zoom},
    zoomDrag{"POST /scene-camera/zoom-drag", &Zoom}, focus{"POST /scene-camera/focus", &FocusOn},
    pan{"POST /scene-camera/pan", &Pan}, snap{"POST /scene-camera/snap", &SnapToAxis},
    drawDistance{"POST /scene-camera/draw-distance", &SetDrawDistance},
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
