#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/core/error.h"
#include "engine/render/material.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/call_by_name.h"
#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "game/scripting/embedding/exceptions.h"
#include "game/scripting/sandbox/guard.h"
#include "game/scripting/scene/api/api.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/host_calls.h"

namespace game {

using namespace engine;

namespace {

using Wanted = const TypeRecord*;  // the type argument of a generic call

std::vector<Ref<Component>>& AddedComponents() {
    static auto* const added = new std::vector<Ref<Component>>;
    return *added;
}

SceneObject& ObjectOf(Object& object) {
    if (auto* component = dynamic_cast<Component*>(&object)) return component->GetObject();
    if (auto* itself = dynamic_cast<SceneObject*>(&object)) return *itself;
    throw ScriptLibraryException("InvalidCastException",
                                 "'" + object.Name() + "' is neither a scene object nor a component.");
}

bool IsWithinReach(const SceneObject& object) { return EngineScripting::Sandbox().OwnerOf(object.GetTransform()).root; }

// Copies an object. If a component is given, returns the same component of the copy.
Object* Copy(Object& original, Vec3 position, Quat rotation, Transform* parent) {
    SceneObject* const copy = EngineScripting::Spawn(&ObjectOf(original), position, rotation);
    if (copy && parent) copy->GetTransform().SetParent(parent, Keep::World);
    if (!copy || &original == &ObjectOf(original)) return copy;
    return copy->Get(RecordOf(original), Where::Here, Inactive::Include);
}

Object* CopyInPlace(Object& original, Transform* parent) {
    const Transform& place = ObjectOf(original).GetTransform();
    if (!parent) return Copy(original, place.Position(), place.Rotation(), nullptr);
    return Copy(original, parent->PointToWorld(place.LocalPosition()), parent->Rotation() * place.LocalRotation(), parent);
}

Component* AddComponent(SceneObject& object, Wanted type) {
    const EngineScriptingOptions& options = EngineScripting::Options();
    if (!options.addableComponents.contains(type->Name())) throw InvalidOperation(options.addableComponentsText);
    std::erase_if(AddedComponents(), [](const auto& each) { return !each; });
    if (std::ssize(AddedComponents()) >= options.maxAddedComponents)
        return ReportLimit("component-count", "AddComponent: at most {0} components at once", {options.maxAddedComponents}),
               nullptr;
    const List<Component*> before = object.GetAll<Component>();
    Component& added = object.Add(*type);
    for (Component* component : object.GetAll<Component>())  // includes those that the new one requires
        if (!std::ranges::count(before, component)) AddedComponents().emplace_back(component);
    return &added;
}

List<Component*> AllOfType(Wanted type) {
    List<Component*> found;
    for (Component* component : Find::All<Component>())
        if (RecordOf(*component).Is(*type) && IsWithinReach(component->GetObject())) found.push_back(component);
    return found;
}

Component* FirstOfType(Wanted type) {
    const List<Component*> all = AllOfType(type);
    return all.empty() ? nullptr : all[0];
}

SceneObject* FirstWithTag(std::string_view tag) {
    for (SceneObject* object : Find::ByTag(tag))
        if (IsWithinReach(*object)) return object;
    return nullptr;
}

// A message reaches only methods that the script might also call itself, on objects that it may use.
template <Where where> void Send(Object& to, std::string_view method, Value argument) {
    using namespace scripting;
    const List<Behaviour*> found = ObjectOf(to).GetAll<Behaviour>(where);
    for (const Ref<Behaviour>& behaviour : std::vector<Ref<Behaviour>>(found.begin(), found.end())) {
        const Member* const taker =
            behaviour ? FindTaker(RecordOf(*behaviour), method, {&argument, argument.IsNone() ? 0u : 1u}) : nullptr;
        if (!taker || !taker->IsPublic() || taker->Kind() != MemberKind::Method || !IsWithinReach(behaviour->GetObject()) ||
            MethodInvocationGuard::IsBlocked(*HostMemberOf(*taker)))
            continue;
        StackSlot given = FromValue(argument);
        InvokeHostMethod(*HostMemberOf(*taker), FromValue(behaviour),
                         {&given, std::min<std::size_t>(1, taker->Parameters().size())});
    }
}

template <Where where> void DescribeSend(Type<ObjectApi>& t, Literal name) {
    t.Method(name, +[](Object& to, std::string_view method) { Send<where>(to, method, {}); });
    t.Method(name, &Send<where>);
}

struct ComponentApi {
    template <Where where> static void DescribeLookUps(Type<ComponentApi>& t, Literal one, Literal all) {
        t.Method(one, +[](Object& of, Wanted type) { return ObjectOf(of).Get(*type, where); }).Generic({"T"});
        t.Method(all, +[](Object& of, Wanted type) { return ObjectOf(of).GetAll(*type, where); }).Generic({"T"});
    }
    static void Describe(Type<ComponentApi>& t) {
        t.Name("VYRGames.Scripting.Engine.ScriptApi.ComponentApi");
        DescribeLookUps<Where::Here>(t, "GetComponent", "GetComponents");
        DescribeLookUps<Where::Below>(t, "GetComponentInChildren", "GetComponentsInChildren");
        DescribeLookUps<Where::Above>(t, "GetComponentInParent", "GetComponentsInParent");
        t.Method(
             "TryGetComponent",
             +[](Object& of, Value& found, Wanted type) {
                 found = ObjectOf(of).Get(*type);
                 return !found.IsNone();
             })
            .Takes({"of", Out("component"), "type"})
            .Generic({"T"});
        t.Method("GetComponentCount", +[](Object& of) { return int(ObjectOf(of).GetAll<Component>().size()); });
        t.Method(
            "GetComponentIndex", +[](Component& component) {
                const List<Component*> all = component.GetAll<Component>();
                return int(std::ranges::find(all, &component) - all.begin());
            });
    }
};

}  // namespace

ModScriptPtr CurrentScript() {
    const auto session = ModSession::Active();
    return session ? session->Current() : nullptr;
}

void ReportLimit(std::string kind, std::string phrase, ScriptArguments arguments) {
    if (const auto session = ModSession::Active())
        session->ReportLimit(std::move(kind), std::move(phrase), std::move(arguments));
}

bool IsFinite(Vec3 v) { return std::isfinite(v.x + v.y + v.z); }

void ObjectApi::DestroyForScript(Object* object) {
    if (!object || object->IsDestroyed()) return;
    if (dynamic_cast<Material*>(object)) return DestroyNow(object);
    SceneObject& holder = ObjectOf(*object);
    auto* const component = dynamic_cast<Component*>(object);
    if (component && std::erase(AddedComponents(), Ref(component))) return Destroy(component);

    IScriptWorldHost* const world = EngineScripting::World();
    switch (const auto [owner, root] = EngineScripting::Sandbox().OwnerOf(holder.GetTransform()); owner) {
        case ScriptObjectOwner::None: throw InvalidOperation("'" + object->Name() + "' is not one of the script's objects.");
        case ScriptObjectOwner::Template: return Destroy(object);
        case ScriptObjectOwner::Spawned: return object != root ? Destroy(object) : world ? world->Despawn(root) : void();
        case ScriptObjectOwner::Level:
            if (object == root) return world ? world->SetVisible(root, false) : void();
            if (!component) return holder.SetActive(false);
            if (SetEnabled(*component, false)) return;
            throw InvalidOperation(
                fmt::format("A level object's {} cannot be destroyed; destroy or hide the object instead.",
                            RecordOf(*object).ShortName()));
    }
}

void ObjectApi::Clear() {
    CoroutineApi::Clear();
    const std::vector<Ref<Component>> added = std::exchange(AddedComponents(), {});
    // Goes backwards, so that required components go last
    for (auto each = added.rbegin(); each != added.rend(); ++each) Destroy(each->Get());
}

void ObjectApi::Describe(Type<ObjectApi>& t) {
    t.Name("VYRGames.Scripting.Engine.ScriptApi.ObjectApi");
    t.Method("Instantiate", &CopyInPlace).Takes({"original", {"parent", Value()}});
    t.Method("Instantiate", &Copy).Takes({"original", "position", "rotation", {"parent", Value()}});
    t.Method(
         "Destroy",
         +[](Object* object, float seconds) {
             seconds > 0 ? CoroutineApi::DestroyLater(object, seconds) : DestroyForScript(object);
         })
        .Takes({"object", {"seconds", 0.f}});
    t.Method("DestroyImmediate", &DestroyForScript);
    t.Method("AddComponent", &AddComponent).Generic({"T"});

    t.Method("FindObjectOfType", &FirstOfType).Generic({"T"});
    t.Method("FindAnyObjectByType", &FirstOfType).Generic({"T"});
    t.Method("FindFirstObjectByType", &FirstOfType).Generic({"T"});
    t.Method("FindObjectsOfType", &AllOfType).Generic({"T"});
    t.Method("FindObjectsByType", &AllOfType).Generic({"T"});
    t.Method("Find", &Find::ByName);
    t.Method("FindWithTag", &FirstWithTag);
    t.Method("FindObjectWithTag", &FirstWithTag);
    t.Method("FindObjectsWithTag", &Find::ByTag);

    DescribeSend<Where::Here>(t, "SendMessage");
    DescribeSend<Where::Above>(t, "SendMessageUpwards");
    DescribeSend<Where::Below>(t, "BroadcastMessage");
}

}  // namespace game
