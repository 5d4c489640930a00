// What stands where, seen from the tester's own camera, or from the player's while there is none:
//     GET  /scene-camera/bounds?distance=200&max=500         the boxes around what can be seen, nearest first
//     GET  /scene-camera/colliders?distance=500&max=200      what can be hit, with its shape: each call gives more, until
//                                                            "done". With reset=1 it begins anew
//     GET  /scene-camera/collider-transforms                 which of these have moved since, and which are gone
//     POST /scene-camera/raycast?x=0.5&y=0.5                 what one looks at there, nearest first
#include <algorithm>
#include <set>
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

// corners of a mesh; those with more are sent as their box, unless they are convex
constexpr std::size_t kMostCorners = 2000;
constexpr float kSky = 10'000;  // metres: the sky and other things as large as that are left out

Camera* Watching() { return SceneCamera::Active() ? SceneCamera::Active() : Camera::Main(); }
Vec3 Here() { return Watching() ? Watching()->GetTransform().Position() : Vec3(); }

template <class T> Json AsJson(const T& value) { return JsonOf(Value(value)); }

std::size_t Most(const RemoteRequest& request, int otherwise) {
    return std::size_t(std::clamp(request.Int("max", otherwise), 0, 10'000));
}

// ---- Boxes

Json GetSceneBounds(const RemoteRequest& request) {
    std::vector<std::pair<float, const Renderer*>> near;
    for (const Renderer* const renderer : Find::All<Renderer>()) {
        const Bounds box = renderer->WorldBounds();
        const float away = Distance(box.centre, Here());
        if (renderer->Enabled() && Length(box.half) < kSky && away <= request.Number("distance", 200))
            near.emplace_back(away, renderer);
    }
    std::ranges::sort(near, {}, [](const auto& each) { return each.first; });
    near.resize(std::min(near.size(), Most(request, 500)));
    Json::List objects;
    for (const auto& [away, renderer] : near)
        objects.push_back(Json::Map{{"id", renderer->GetObject().InstanceId()},
                                    {"name", renderer->GetObject().Name()},
                                    {"center", AsJson(renderer->WorldBounds().centre)},
                                    {"extents", AsJson(renderer->WorldBounds().half)}});
    return objects;
}

// ---- Colliders. Each object is sent once, with the first that it has; then only how it moves

struct Sent {
    Ref<Collider> collider;
    int id;  // the object's id, not the collider's
    Vec3 position;
    Quat rotation;
};
struct Search {
    std::vector<Sent> sent;
    std::set<int> known;
    float radius = 0;  // how far the last look reached; the next one reaches farther
};
Search& Now() {
    static Search& search = *new Search;
    return search;
}

// Writes a vector as three numbers with names like px, py and pz.
void Put(Json::Map& all, const std::string& names, Vec3 value) {
    all.Set(names + "x", value.x).Set(names + "y", value.y).Set(names + "z", value.z);
}

using Shape = std::pair<const char*, Json::Map>;  // its type, and its size in the space of its object

Shape BoxAround(Vec3 centre, Vec3 half) {
    Json::Map box;
    Put(box, "c", centre), Put(box, "e", half);
    return {"mesh-aabb", std::move(box)};
}

Shape ShapeOf(const Mesh& mesh, bool isConvex) {
    const MeshData& data = mesh.Data();
    if (!isConvex && data.points.size() >= kMostCorners) return BoxAround(data.box.centre, data.box.half);
    Json::List corners, triangles(data.indices.begin(), data.indices.end());
    for (const Vec3 point : data.points) corners.insert(corners.end(), {point.x, point.y, point.z});
    return {"mesh", {{"verts", std::move(corners)}, {"tris", std::move(triangles)}}};
}

Shape ShapeOf(const Collider& collider) {
    Json::Map shape;
    if (const auto* const box = dynamic_cast<const BoxCollider*>(&collider)) {
        Put(shape, "c", box->Centre()), Put(shape, "s", box->Size());
        return {"box", std::move(shape)};
    }
    if (const auto* const ball = dynamic_cast<const SphereCollider*>(&collider)) {
        Put(shape, "c", ball->Centre());
        return {"sphere", std::move(shape.Set("r", ball->Radius()))};
    }
    if (const auto* const rod = dynamic_cast<const CapsuleCollider*>(&collider)) {
        Put(shape, "c", rod->Centre());
        return {"capsule", std::move(shape.Set("r", rod->Radius()).Set("h", rod->Height()).Set("d", rod->Direction()))};
    }
    const auto* const mesh = dynamic_cast<const MeshCollider*>(&collider);
    return mesh && mesh->SharedMesh() ? ShapeOf(*mesh->SharedMesh(), mesh->Convex()) : BoxAround({}, Vec3::One() / 2);
}

int TierOf(const Collider& collider) {  // 0: at rest; 1: moved by the game; 2: moved by physics
    const Body* const body = collider.AttachedBody();
    return !body ? 0 : body->Kinematic() ? 1 : 2;
}

Json DescribeCollider(const Collider& collider) {
    auto [type, shape] = ShapeOf(collider);
    const Transform& place = collider.GetTransform();
    Json::Map all{{"id", collider.GetObject().InstanceId()},
                  {"name", collider.GetObject().Name()},
                  {"tier", TierOf(collider)},
                  {"trigger", collider.Trigger()},
                  {"type", type},
                  {"shape", std::move(shape)}};
    Put(all, "p", place.Position()), Put(all, "r", place.EulerAngles()), Put(all, "ls", place.WorldScale());
    return all;
}

// Each call looks farther than the last, so that a large arena comes in pieces. Whoever wants all asks until "done".
Json GetColliders(const RemoteRequest& request) {
    constexpr float kFirst = 50;  // metres
    constexpr std::size_t kMost = 20'000;
    const float farthest = float(std::clamp(request.Number("distance", 500), 0.0, 10'000.0));
    Search& now = Now();
    if (request.Flag("reset")) now = {};
    now.radius = now.radius == 0 ? kFirst : std::min(now.radius * 2 + kFirst, farthest);
    std::vector<Collider*> room(kMost);
    Json::List fresh;
    for (Collider* const collider : Physics::Overlap(Volume::Ball(Here(), now.radius), room, {.triggers = true})) {
        if (fresh.size() == Most(request, 200)) break;
        const int id = collider->GetObject().InstanceId();
        if (!now.known.insert(id).second) continue;
        now.sent.push_back({collider, id, collider->GetTransform().Position(), collider->GetTransform().Rotation()});
        fresh.push_back(DescribeCollider(*collider));
    }
    const bool isDone = fresh.empty() && now.radius >= farthest;
    return Json::Map{{"colliders", std::move(fresh)}, {"done", isDone}, {"radius", now.radius}};
}

Json GetColliderTransforms(const RemoteRequest&) {
    constexpr float kMoved = 0.001f, kTurned = 0.5f;  // metres, degrees
    Json::List moved, removed;
    std::erase_if(Now().sent, [&](Sent& sent) {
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

// Tells what lies under a point of the picture, which is given in shares of it, from the upper left.
Json Raycast(const RemoteRequest& request) {
    Json::List hits;
    const Camera* const camera = Watching();
    if (!camera) return hits;
    const RectInt part = camera->PixelPart();
    const auto share = [&](const char* key) { return float(std::clamp(request.Number(key, 0.5), 0.0, 1.0)); };
    const Vec2 at(float(part.x) + share("x") * float(part.width), float(part.y) + (1 - share("y")) * float(part.height));
    Hit room[10];
    for (const Hit& hit : Physics::RaycastAll(camera->RayAt(at), camera->Far(), room))
        hits.push_back(Json::Map{{"instanceId", hit.collider->GetObject().InstanceId()},
                                 {"name", hit.collider->GetObject().Name()},
                                 {"distance", hit.distance},
                                 {"point", AsJson(hit.point)},
                                 {"normal", AsJson(hit.normal)}});
    return hits;
}

const RemoteRoute bounds{"GET /scene-camera/bounds", &GetSceneBounds},
    colliders{"GET /scene-camera/colliders", &GetColliders},
    transforms{"GET /scene-camera/collider-transforms", &GetColliderTransforms},
    raycast{"POST /scene-camera/raycast", &Raycast};

}  // namespace
}  // namespace game
