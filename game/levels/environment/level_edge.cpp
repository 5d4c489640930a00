#include "game/levels/environment/level_edge.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/cameras/low_edge.h"
#include "game/driving/vehicle/truck_rig.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/entities/markers.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/levels/environment/environment_data.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/levels/racingline/racing_line_data.h"

using namespace engine;

namespace game {
namespace {

constexpr double kEvery = 1;  // seconds between two looks at what is built
// metres; kRunOut: room to brake behind the end of a racing line
constexpr float kField = 172, kRoom = 14, kRunOut = 70, kStep = 4;
// metres; things farther away don't count, since a stranger's level may hold something a million kilometres away
constexpr float kFarthest = 10'000;

// Adds the solid parts of an object. Zones and rain may reach beyond the edge.
void IncludeSolid(const SceneObject& object, Bounds& all) {
    for (const Collider* part : object.GetAll<Collider>(Where::Below))
        if (!part->Trigger()) all.Include(part->WorldBounds());
}

Bounds Around(Vec3 point, float reach) { return {point, {reach, 0, reach}}; }

}  // namespace

// The box around the level. In a match each game measures it by itself, and all must get the same result, so the objects of
// all modes count.
Bounds LevelEdge::Measure() const {
    constexpr float kLargest = 60;  // metres from the origin of an unstretched prop to its farthest end
    Bounds built;
    const bool moves = !BaseInspectableData::IsEditing() && inside_ != Bounds();
    for (const auto* entity : Find::All<RuntimeEditableEntity>(Inactive::Include)) {
        if (entity->notViewable || entity->Get<LevelScreenshotMarker>() || entity->Get<GameModeData>()) continue;
        if (const Body* loose = entity->Get<Body>(); moves && loose && !loose->Kinematic()) continue;
        const Transform& place = entity->GetTransform();
        const Vec3 at = place.Position(), size = place.WorldScale();
        built.Include(at);
        const float reach = kLargest * std::max({1.f, std::abs(size.x), std::abs(size.y), std::abs(size.z)});
        if (std::max(std::abs(at.x), std::abs(at.z)) + reach > kField - kRoom) IncludeSolid(entity->GetObject(), built);
    }
    built.half += {kRoom, 0, kRoom};
    for (const RacingLineData* lane : Find::All<RacingLineData>(Inactive::Include))
        for (const Vec3 point : lane->splineRecorder->spline.controlPoints) built.Include(Around(point, kRunOut));
    for (const GameModeData* mode : Find::All<GameModeData>(Inactive::Include))
        for (const CameraProperties& camera : mode->TVCameraPositions()) built.Include(Around(camera.position, 1));

    const auto least = [](float at) { return std::floor(std::clamp(at, -kFarthest, -kField) / kStep) * kStep; };
    const auto most = [](float at) { return std::ceil(std::clamp(at, kField, kFarthest) / kStep) * kStep; };
    return Bounds::Between({least(built.Min().x), 0, least(built.Min().z)}, {most(built.Max().x), 0, most(built.Max().z)});
}

// Looks regularly whether the level has grown. While trucks drive, the barrier only moves outwards.
void LevelEdge::OnUpdate() {
    if (Time::Unscaled() < nextLook_ || BaseInspectableData::IsLoadInProgress()) return;
    nextLook_ = Time::Unscaled() + kEvery;
    NoteTrucks();
    Bounds now = Measure();
    if (inside_ != Bounds() && !BaseInspectableData::IsEditing()) now.Include(inside_);
    const auto* const ground = Get<GroundData>(Where::Below);
    const int number = ground ? ground->InstanceId() : 0;
    if (now == inside_ && number == ground_) return;
    inside_ = now, ground_ = number;
    Build();
}

void LevelEdge::NoteTrucks() {
    trucks_.clear();
    for (const TruckRoot* truck : Find::All<TruckRoot>()) {
        if (!truck->chassis) continue;
        const auto bodies = truck->rig->Bodies();
        trucks_.push_back({truck->chassis, {bodies.begin(), bodies.end()}});
    }
}

// Stops trucks just before the barrier. Against the wall alone, they would climb it with their wheels, and end on their roofs.
void LevelEdge::OnPhysics() {
    // metres from the truck's middle to its bumper; braking in m/s²; speed back, for each metre outside
    constexpr float kTruck = 4, kBrakes = 60, kBack = 2;
    const Vec3 min = inside_.Min(), max = inside_.Max();
    const auto most = [](float room) {
        if (room < -kTruck) return kInfinity;  // the truck is outside already, and must not be stopped there
        return room > 0 ? std::sqrt(2 * kBrakes * room) : room * kBack;
    };
    for (const Driven& truck : trucks_) {
        if (!truck.chassis) continue;
        const Vec3 at = truck.chassis->GetTransform().Position();
        const float east = most(max.x - kTruck - at.x), west = most(at.x - min.x - kTruck);
        const float north = most(max.z - kTruck - at.z), south = most(at.z - min.z - kTruck);
        const Vec3 now = truck.chassis->Velocity();
        if (now.x <= east && -now.x <= west && now.z <= north && -now.z <= south) continue;
        for (const Ref<Body>& body : truck.bodies) {
            if (!body || body->Kinematic()) continue;
            const Vec3 v = body->Velocity();
            body->SetVelocity({std::max(std::min(v.x, east), -west), v.y, std::max(std::min(v.z, north), -south)});
        }
    }
}

Vec3 LevelEdge::Within(Vec3 place) const {
    constexpr float kTruck = 8;  // metres
    if (inside_ == Bounds()) return place;
    const Vec3 min = inside_.Min(), max = inside_.Max();
    return {std::clamp(place.x, min.x + kTruck, max.x - kTruck), place.y,
            std::clamp(place.z, min.z + kTruck, max.z - kTruck)};
}

void LevelEdge::Build() {
    const Vec3 min = inside_.Min(), max = inside_.Max();
    const Vec3 corners[] = {{min.x, 0, max.z}, {max.x, 0, max.z}, {max.x, 0, min.z}, {min.x, 0, min.z}};
    for (std::size_t i = 0; i < sides_.size(); i++) BuildSide(sides_[i], corners[i], corners[(i + 1) % 4]);
}

void LevelEdge::BuildSide(Side& side, Vec3 from, Vec3 to) {
    constexpr float kHigh = 1000, kThick = 6;
    const MeshFilter* const shown[] = {piece.Get(), flag.Get()};
    if (!smooth_) {  // without friction, so that trucks slide along it
        smooth_ = &PhysicsMaterial::Create("Edge");
        smooth_->dynamicFriction = smooth_->staticFriction = 0;
        smooth_->frictionRule = Combine::Multiply;
    }
    if (!walls_) {
        walls_ = &SceneObject::Create("Edge", &GetTransform());
        walls_->Add<LowEdge>();
    }
    if (!side.wall) {
        for (std::size_t i = 0; i < std::size(shown); i++) {
            side.meshes[i] = &Mesh::Create("Barrier");
            SceneObject& barrier = SceneObject::Create("Barrier", &GetTransform());
            barrier.SetLayer(Layers::Index("Scenery"));
            barrier.Add<MeshFilter>().SetSharedMesh(side.meshes[i].Get());
            const Renderer& look = *shown[i]->Get<Renderer>(Where::Here, Inactive::Include);
            barrier.Add<MeshRenderer>().SetSharedMaterials(look.SharedMaterials());
        }
        side.wall = &SceneObject::Create("Wall", &walls_->GetTransform());
        side.wall->SetLayer(Layers::Index("LevelBounds"));
        side.wall->Add<BoxCollider>().SetMaterial(smooth_.Get());
    }
    const float length = Distance(from, to);
    const Vec3 along = Normalise(to - from), out = Cross(along, Vec3::Up());
    side.wall->GetTransform().SetPose(Lerp(from, to, 0.5f) + out * (kThick / 2), Quat::Look(out));
    side.wall->Get<BoxCollider>()->SetSize({length + 2 * kThick, kHigh, kThick});

    // Makes a piece of the barrier, which follows the ground, and ends where the ground does.
    const auto* const ground = Get<GroundData>(Where::Below);
    const Collider* const field = ground && ground->groundRenderer ? ground->groundRenderer->Get<Collider>() : nullptr;
    const auto foot = [&](float share) -> std::optional<Vec3> {
        const Vec3 at = Lerp(from, to, share);
        const auto hit = field ? field->Raycast({at + Vec3::Up() * 200, -Vec3::Up()}, 400) : std::nullopt;
        return hit ? std::optional(hit->point) : std::nullopt;
    };
    const Bounds box = piece->SharedMesh()->Data().box;
    const float left = box.Min().x, long_ = box.half.x * 2;
    const int pieces = std::max(int(std::round(length / long_)), 1);
    MeshData* const all[] = {&side.meshes[0]->Edit(Channels::All), &side.meshes[1]->Edit(Channels::All)};
    for (MeshData* const mesh : all) *mesh = {};
    for (int i = 0; i < pieces; i++) {
        const auto start = foot(float(i) / float(pieces)), end = foot(float(i + 1) / float(pieces));
        if (!start || !end) continue;
        for (std::size_t k = 0; k < std::size(all); k++) {
            const MeshData& one = shown[k]->SharedMesh()->Data();
            const auto first = uint32_t(all[k]->points.size());
            for (const Vec3 p : one.points)
                all[k]->points.push_back(Lerp(*start, *end, (p.x - left) / long_) + Vec3::Up() * p.y + out * p.z);
            for (const Vec3 n : one.normals) all[k]->normals.push_back(along * n.x + Vec3::Up() * n.y + out * n.z);
            all[k]->colours.insert(all[k]->colours.end(), one.colours.begin(), one.colours.end());
            all[k]->uv.insert(all[k]->uv.end(), one.uv.begin(), one.uv.end());
            for (const uint32_t index : one.indices) all[k]->indices.push_back(first + index);
        }
    }
    for (const Ref<Mesh>& mesh : side.meshes) mesh->RecalculateBox();
}

void LevelEdge::OnDestroy() {
    for (const Side& side : sides_)
        for (const Ref<Mesh>& mesh : side.meshes) Destroy(mesh.Get());
    Destroy(smooth_.Get());
}

void LevelEdge::Describe(Type<LevelEdge>& t) {
    t.Name("LevelEdge").Base<Behaviour>();
    t.Field("piece", &LevelEdge::piece);
    t.Field("flag", &LevelEdge::flag);
}

}  // namespace game
