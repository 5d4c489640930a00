// What stands where, seen from the tester's own camera, or from the player's while there is none:
//     GET  /scene-camera/bounds?distance=200&max=500         the box around all that can be seen, and the boxes nearby
//     GET  /scene-camera/colliders?distance=50&max=200       what can be hit nearby, with its shape. With meshes=true, the
//                                                            corners and triangles of those up to 2,000 corners too
//     GET  /scene-camera/collider-transforms                 which of these have moved since, and which are gone
//     POST /scene-camera/raycast?x=0.5&y=0.5                 what one looks at there, nearest first
#include <algorithm>
#include <optional>
#include <vector>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/scene_camera.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

constexpr std::size_t kMostCorners = 2000;  // of a mesh that is sent whole
constexpr float kSky = 10'000;              // metres: what is larger is no thing of the level

Camera* Watching() { return SceneCamera::Active() ? SceneCamera::Active() : Camera::Main(); }
Vec3 Here() { return Watching() ? Watching()->GetTransform().Position() : Vec3(); }

template <class T> Json AsJson(const T& value) { return JsonOf(Value(value)); }

std::size_t Most(const RemoteRequest& request, int otherwise) {
    return std::size_t(std::clamp(request.Int("max", otherwise), 0, 10'000));
}

// ---- Boxes

Json GetSceneBounds(const RemoteRequest& request) {
    std::optional<Bounds> all;
    std::vector<std::pair<float, const Renderer*>> near;
    for (const Renderer* const renderer : Find::All<Renderer>()) {
        const Bounds box = renderer->WorldBounds();
        if (!renderer->Enabled() || !(Length(box.half) < kSky)) continue;
        if (all) all->Include(box);
        else all = box;
        if (const float away = Distance(box.centre, Here()); away <= request.Number("distance", 200))
            near.emplace_back(away, renderer);
    }
    if (!all) return Json::Map{{"empty", true}};
    std::ranges::sort(near, {}, [](const auto& each) { return each.first; });
    near.resize(std::min(near.size(), Most(request, 500)));
    Json::List objects;
    for (const auto& [away, renderer] : near)
        objects.push_back(Json::Map{{"id", renderer->GetObject().InstanceId()},
                                    {"name", renderer->GetObject().Name()},
                                    {"center", AsJson(renderer->WorldBounds().centre)},
                                    {"extents", AsJson(renderer->WorldBounds().half)}});
    return Json::Map{{"centre", AsJson(all->centre)}, {"half", AsJson(all->half)}, {"objects", std::move(objects)}};
}

// ---- Colliders

struct Sent {
    Ref<Collider> collider;
    int id;  // of its object
    Vec3 position;
    Quat rotation;
};
std::vector<Sent>& LastSent() {
    static std::vector<Sent>& sent = *new std::vector<Sent>;
    return sent;
}

Json::Map MeshShape(const Mesh& mesh, bool whole) {
    const MeshData& data = mesh.Data();
    if (!whole || data.points.size() >= kMostCorners)
        return {{"type", "mesh-aabb"}, {"center", AsJson(data.box.centre)}, {"extents", AsJson(data.box.half)}};
    Json::List corners, triangles(data.indices.begin(), data.indices.end());
    for (const Vec3 point : data.points) corners.insert(corners.end(), {point.x, point.y, point.z});
    return {{"type", "mesh"}, {"verts", std::move(corners)}, {"tris", std::move(triangles)}};
}

// In the space of its object.
Json::Map ShapeOf(const Collider& collider, bool wholeMeshes) {
    if (const auto* const box = dynamic_cast<const BoxCollider*>(&collider))
        return {{"type", "box"}, {"center", AsJson(box->Centre())}, {"size", AsJson(box->Size())}};
    if (const auto* const ball = dynamic_cast<const SphereCollider*>(&collider))
        return {{"type", "sphere"}, {"center", AsJson(ball->Centre())}, {"radius", ball->Radius()}};
    if (const auto* const rod = dynamic_cast<const CapsuleCollider*>(&collider))
        return {{"type", "capsule"},
                {"center", AsJson(rod->Centre())},
                {"radius", rod->Radius()},
                {"height", rod->Height()},
                {"direction", rod->Direction()}};
    const auto* const mesh = dynamic_cast<const MeshCollider*>(&collider);
    return mesh && mesh->SharedMesh() ? MeshShape(*mesh->SharedMesh(), wholeMeshes) : Json::Map{{"type", "unknown"}};
}

int TierOf(const Collider& collider) {  // it rests, is moved, or moves by itself
    const Body* const body = collider.AttachedBody();
    return !body ? 0 : body->Kinematic() ? 1 : 2;
}

Json::Map DescribeCollider(const Collider& collider) {
    return {{"instanceId", collider.GetObject().InstanceId()},
            {"name", collider.GetObject().Name()},
            {"tier", TierOf(collider)},
            {"trigger", collider.Trigger()}};
}

Json GetColliders(const RemoteRequest& request) {
    const float distance = float(std::clamp(request.Number("distance", 500), 0.0, 10'000.0));
    std::vector<Collider*> room(Most(request, 200));
    Json::List all;
    LastSent().clear();
    for (Collider* const collider : Physics::Overlap(Volume::Ball(Here(), distance), room, {.triggers = true})) {
        const Transform& place = collider->GetTransform();
        LastSent().push_back({collider, collider->GetObject().InstanceId(), place.Position(), place.Rotation()});
        all.push_back(DescribeCollider(*collider)
                          .Set("shape", ShapeOf(*collider, request.Flag("meshes")))
                          .Set("position", AsJson(place.Position()))
                          .Set("rotation", AsJson(place.EulerAngles()))
                          .Set("scale", AsJson(place.WorldScale())));
    }
    return all;
}

Json GetColliderTransforms(const RemoteRequest&) {
    constexpr float kMoved = 0.001f, kTurned = 0.5f;  // metres, degrees
    Json::List moved, removed;
    std::erase_if(LastSent(), [&](Sent& sent) {
        const bool gone = !sent.collider || !sent.collider->Enabled() || !sent.collider->GetObject().ActiveInHierarchy();
        if (gone) return removed.push_back(sent.id), true;
        const Transform& place = sent.collider->GetTransform();
        if (Distance(place.Position(), sent.position) < kMoved && Angle(place.Rotation(), sent.rotation) < kTurned)
            return false;
        sent.position = place.Position(), sent.rotation = place.Rotation();
        const Vec3 at = sent.position, turn = place.EulerAngles();
        moved.push_back(Json::List{sent.id, at.x, at.y, at.z, turn.x, turn.y, turn.z});
        return false;
    });
    return Json::Map{{"t", std::move(moved)}, {"r", std::move(removed)}};
}

// The place counts in shares of the picture, from its upper left.
Json Raycast(const RemoteRequest& request) {
    Json::List hits;
    const Camera* const camera = Watching();
    if (!camera) return hits;
    const RectInt part = camera->PixelPart();
    const auto share = [&](const char* key) { return float(std::clamp(request.Number(key, 0.5), 0.0, 1.0)); };
    const Vec2 at(float(part.x) + share("x") * float(part.width), float(part.y) + (1 - share("y")) * float(part.height));
    Hit room[10];
    for (const Hit& hit : Physics::RaycastAll(camera->RayAt(at), camera->Far(), room))
        hits.push_back(DescribeCollider(*hit.collider)
                           .Set("distance", hit.distance)
                           .Set("point", AsJson(hit.point))
                           .Set("normal", AsJson(hit.normal)));
    return hits;
}

const RemoteRoute bounds{"GET /scene-camera/bounds", &GetSceneBounds},
    colliders{"GET /scene-camera/colliders", &GetColliders},
    transforms{"GET /scene-camera/collider-transforms", &GetColliderTransforms},
    raycast{"POST /scene-camera/raycast", &Raycast};

}  // namespace
}  // namespace game
