#include "game/run/scripts/world.h"

#include "engine/core/log.h"
#include "engine/physics/physics.h"
#include "engine/types/type.h"
#include "game/run/scripts/match.h"
#include "game/run/scripts/trucks.h"
#include "game/scripting/embedding/marks.h"
#include "game/scripting/host/calc.h"
#include "game/scripting/scene/engine_scripting.h"
#include "game/scripting/scene/world_host.h"

using namespace engine;

namespace game {
namespace {

using Objects = List<SceneObject*>;
using Text = const std::string&;

Objects FindAll(Text prefix) {
    Objects found;
    if (const IScriptLevelObjects* level = EngineScripting::Options().level; level && !prefix.empty())
        for (SceneObject* object : level->LevelObjects())
            if (object->Name().starts_with(prefix)) found.push_back(object);
    return found;
}

SceneObject* FindOne(Text name) {
    for (SceneObject* object : FindAll(name))
        if (object->Name() == name) return object;
    return nullptr;
}

// Whether the object belongs to the level, and so is open to scripts. The sandbox alone would let any object through here,
// even trucks.
bool IsTheirs(const SceneObject* object) {
    return object && !object->IsDestroyed() && EngineScripting::Sandbox().OwnerOf(object->GetTransform()).root;
}

SceneObject* SpawnTurned(SceneObject* original, Vec3 position, Quat rotation) {
    return IsTheirs(original) ? EngineScripting::Spawn(original, position, rotation) : nullptr;
}

SceneObject* Spawn(SceneObject* original, Vec3 position) {
    return IsTheirs(original) ? SpawnTurned(original, position, original->GetTransform().Rotation()) : nullptr;
}

template <bool visible> void SetVisible(SceneObject* object) {
    if (Match::host && IsTheirs(object)) Match::host->SetVisible(object, visible);
}

bool Contains(SceneObject* zone, SceneObject* object) {
    if (!object || object->IsDestroyed()) return false;
    return ScriptZones::ContainsPoint(zone,
                                      Trucks::Car(object) ? Trucks::Position(object) : object->GetTransform().Position());
}

TruckList TrucksIn(SceneObject* zone) {
    TruckList inside;
    for (const Truck truck : OnHost<&IScriptParticipants::All>())
        if (Contains(zone, truck)) inside.push_back(truck);
    return inside;
}

template <auto function, class... A> auto OfZone(SceneObject* zone, A... arguments) { return function(zone, arguments...); }

}  // namespace

void World::Describe(Type<World>& t) {
    t.Name("KRB.Scripting.World").With(GivesLists{});
    t.Property("IsPlaying", +[] { return ModSession::Active() != nullptr; });
    t.Property("Gravity", +[] { return -Physics::Gravity().y; }, &OnHost<&IScriptWorldHost::SetGravity, float>);
    t.Method("Log", +[](Value value) { WriteToLog("[Script] ", value, &Log::Info); }).Takes({"value"});
    t.Method("Find", &FindOne).Takes({"name"});
    t.Method("FindAll", &FindAll).Takes({"namePrefix"});
    t.Method("Spawn", &Spawn).Takes({"template", "position"});
    t.Method("Spawn", &SpawnTurned).Takes({"template", "position", "rotation"});
    t.Method("Despawn", &OnHost<&IScriptWorldHost::Despawn, SceneObject*>).Takes({"object"});
    t.Method("Show", &SetVisible<true>).Takes({"object"});
    t.Method("Hide", &SetVisible<false>).Takes({"object"});
}

void Zone::Describe(Type<Zone>& t) {
    using Z = ScriptZones;
    t.Name("KRB.Scripting.Zone").With(GivesLists{});
    t.Method("Contains", &Contains).Takes({"zone", "truck"});
    t.Method("ContainsPoint", &OfZone<&Z::ContainsPoint, Vec3>).Takes({"zone", "point"});
    t.Method("Bounds", &OfZone<&Z::Bounds>).Takes({"zone"});
    t.Method("Center", &OfZone<&Z::Center>).Takes({"zone"});
    t.Method("Size", &OfZone<&Z::Size>).Takes({"zone"});
    t.Method("RandomPoint", &OfZone<&Z::RandomPoint>).Takes({"zone"});
    t.Method("ClosestPoint", &OfZone<&Z::ClosestPoint, Vec3>).Takes({"zone", "point"});
    t.Method(
         "DistanceToEdge",
         +[](SceneObject* zone, Truck truck) { return Z::PointDistanceToEdge(zone, Trucks::Position(truck)); })
        .Takes({"zone", "truck"});
    t.Method("PointDistanceToEdge", &OfZone<&Z::PointDistanceToEdge, Vec3>).Takes({"zone", "point"});
    t.Method("TrucksIn", &TrucksIn).Takes({"zone"});
    t.Method("Overlaps", &OfZone<&Z::Overlaps, SceneObject*>).Takes({"zone", "object"});
}

template <class... Item> static void DescribeDraws(Type<Calc>& t) {
    (t.Method("Pick", +[](std::vector<Item> list) { return EngineScriptCalc::Pick(list); }).Takes({"list"}), ...);
    (t.Method(
          "Shuffle", +[](std::vector<Item> list) { return EngineScriptCalc::Shuffle(std::move(list)); })
         .Takes({"list"}),
     ...);
}

void Calc::Describe(Type<Calc>& t) {
    t.Name("KRB.Scripting.Calc").With(GivesLists{});
    t.Method("FormatTime", &ScriptCalc::FormatTime).Takes({"seconds"});
    t.Method("FormatTimePrecise", &ScriptCalc::FormatTimePrecise).Takes({"seconds"});
    t.Method("Remap", &ScriptCalc::Remap).Takes({"value", "inMin", "inMax", "outMin", "outMax"});
    t.Method("Chance", &EngineScriptCalc::Chance).Takes({"probability01"});
    DescribeDraws<Ref<SceneObject>, std::string, int, float, Vec3>(t);
    t.Method("Percent", &ScriptCalc::Percent).Takes({"value", "total"});
    t.Method("Flat", &EngineScriptCalc::Flat).Takes({"vector"});
    t.Method("FlatDistance", &EngineScriptCalc::FlatDistance).Takes({"a", "b"});
    t.Method("Direction", &EngineScriptCalc::Direction).Takes({"from", "to"});
    t.Method("Offset", &EngineScriptCalc::Offset).Takes({"point", "direction", "metres"});
}

}  // namespace game
