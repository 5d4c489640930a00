#include "game/scripting/scene/world_host.h"

#include <cmath>

#include "engine/core/random.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/physics/query.h"
#include "engine/render/renderer.h"
#include "engine/scene/instantiate.h"
#include "game/scripting/scene/api/api.h"

namespace game {

using namespace engine;

LocalScriptWorldHost::LocalScriptWorldHost(std::function<bool(const SceneObject&)> isProtected, LimitReporter report)
    : isProtected_(std::move(isProtected)), report_(report ? std::move(report) : ReportLimit) {}

bool LocalScriptWorldHost::HasRoomFor(const SceneObject& original, const Copies& beside) {
    const auto partsOf = [](const SceneObject& object) {
        return object.GetAll<Transform>(Where::Below, Inactive::Include).size();
    };
    std::size_t parts = partsOf(original);
    for (const auto& copy : beside)
        if (copy) parts += partsOf(*copy);
    return parts <= MaxParts;
}

SceneObject* LocalScriptWorldHost::Spawn(SceneObject* original, Vec3 position, Quat rotation) {
    if (!original || original->IsDestroyed() || !AreFinite(position, rotation)) return nullptr;
    std::erase_if(spawned_, [](const auto& copy) { return !copy; });
    if (spawned_.size() >= MaxSpawned)
        return report_("spawn-count", "World.Spawn: at most {0} copies at once (World.Despawn old ones)", {MaxSpawned}),
               nullptr;
    if (!HasRoomFor(*original, spawned_))
        return report_("spawn-size", "World.Spawn: all copies together can have at most {0} parts", {MaxParts}), nullptr;
    SceneObject& copy = Instantiate(*original, position, rotation);
    spawned_.emplace_back(&copy);
    copy.SetActive(true);
    return &copy;
}

void LocalScriptWorldHost::Despawn(SceneObject* object) {
    if (std::erase(spawned_, Ref(object))) Destroy(object);
}

void LocalScriptWorldHost::SetVisible(SceneObject* object, bool visible) {
    if (!object || object->IsDestroyed() || (isProtected_ && isProtected_(*object))) return;
    wasActive_.try_emplace(object, object->ActiveSelf());
    object->SetActive(visible);
}

void LocalScriptWorldHost::SetGravity(float metresPerSecond2) {
    if (std::isfinite(metresPerSecond2)) Physics::SetGravity({0, -metresPerSecond2, 0});
}

void LocalScriptWorldHost::Dispose() {
    for (const auto& copy : std::exchange(spawned_, {})) Destroy(copy.Get());
    for (const auto& [object, active] : std::exchange(wasActive_, {}))
        if (object) object->SetActive(active);
}

std::optional<Bounds> ScriptZones::TryGetBounds(Zone zone) {
    if (!zone || zone->IsDestroyed()) return {};
    std::optional<engine::Bounds> all;
    const auto include = [&](const auto& parts) {
        for (const auto* part : parts)
            if (!part->GetObject().ActiveInHierarchy()) continue;
            else if (all) all->Include(part->WorldBounds());
            else all = part->WorldBounds();
    };
    include(zone->GetAll<Renderer>(Where::Below));
    include(zone->GetAll<Collider>(Where::Below));
    return all;
}

Bounds ScriptZones::Bounds(Zone zone) {
    return TryGetBounds(zone).value_or(
        engine::Bounds{zone && !zone->IsDestroyed() ? zone->GetTransform().Position() : Vec3(), {}});
}

bool ScriptZones::ContainsPoint(Zone zone, Vec3 point) {
    const std::optional<engine::Bounds> box = TryGetBounds(zone);
    return box && point.y >= box->Min().y && box->Contains({point.x, box->centre.y, point.z});
}

float ScriptZones::PointDistanceToEdge(Zone zone, Vec3 point) {
    const auto [centre, half] = Bounds(zone);
    const float x = std::abs(point.x - centre.x) - half.x, z = std::abs(point.z - centre.z) - half.z;
    return x <= 0 && z <= 0 ? -std::max(x, z) : -std::hypot(std::max(x, 0.f), std::max(z, 0.f));
}

Vec3 ScriptZones::RandomPoint(Zone zone) {
    constexpr float kMargin = 0.1f;
    const Vec3 min = Bounds(zone).Min(), max = Bounds(zone).Max();
    const float x = Random::Shared().Range(min.x, max.x), z = Random::Shared().Range(min.z, max.z);
    const std::optional<Hit> ground = Physics::Raycast({{x, max.y + kMargin, z}, {0, -1, 0}}, max.y - min.y + 2 * kMargin);
    return ground ? ground->point : Vec3{x, min.y, z};
}

bool ScriptZones::Overlaps(Zone a, Zone b) {
    const std::optional<engine::Bounds> one = TryGetBounds(a), other = TryGetBounds(b);
    return one && other && one->Overlaps(*other);
}

}  // namespace game
