#pragma once

#include "engine/core/shapes.h"
#include "game/scripting/scene/options.h"

namespace game {

// The world of a single player, for one run of a mode.
class LocalScriptWorldHost final : public IScriptWorldHost {
public:
    static constexpr int MaxSpawned = 32;
    static constexpr int MaxParts = 4096;  // of all copies together: a copy of what holds copies doubles them

    using Copies = std::vector<engine::Ref<engine::SceneObject>>;
    static bool HasRoomFor(const engine::SceneObject& original, const Copies& beside);

    // What is protected, scripts can neither show nor hide. Limits go to the active session unless a reporter is given.
    explicit LocalScriptWorldHost(std::function<bool(const engine::SceneObject&)> isProtected = {}, LimitReporter = {});
    LocalScriptWorldHost(const LocalScriptWorldHost&) = delete;
    ~LocalScriptWorldHost() override { Dispose(); }

    engine::SceneObject* Spawn(engine::SceneObject* original, engine::Vec3 position, engine::Quat rotation) override;
    void Despawn(engine::SceneObject*) override;
    void SetVisible(engine::SceneObject*, bool visible) override;
    void SetGravity(float metresPerSecond2) override;  // the runtime restores it at the end
    void Dispose();                                    // removes the copies, and shows or hides all as it was

private:
    std::function<bool(const engine::SceneObject&)> isProtected_;
    LimitReporter report_;
    Copies spawned_;
    std::map<engine::Ref<engine::SceneObject>, bool> wasActive_;
};

// Any object is a zone: the box around its active renderers and colliders. It reaches up without end.
struct ScriptZones {
    using Zone = const engine::SceneObject*;

    static std::optional<engine::Bounds> TryGetBounds(Zone);
    static engine::Bounds Bounds(Zone);  // a single point if the zone has no size
    static engine::Vec3 Center(Zone zone) { return Bounds(zone).centre; }
    static engine::Vec3 Size(Zone zone) { return Bounds(zone).half * 2; }

    static bool ContainsPoint(Zone, engine::Vec3);
    static engine::Vec3 ClosestPoint(Zone zone, engine::Vec3 point) { return Bounds(zone).Nearest(point); }
    static float PointDistanceToEdge(Zone, engine::Vec3);  // seen from above; negative outside
    static engine::Vec3 RandomPoint(Zone);                 // a random point on the ground
    static bool Overlaps(Zone, Zone);
};

}  // namespace game
