#include "game/scripting/scene/object_sandbox.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/ui/doc/element.h"
#include "game/scripting/scene/engine_scripting.h"
#include "game/scripting/scene/mod_runtime.h"

namespace game {

using namespace engine;

namespace {

template <class... Switchable> bool AsOneOf(auto& component, auto use) {
    const auto tryAs = [&](auto* as) { return as && (use(*as), true); };
    return (tryAs(dynamic_cast<Switchable*>(&component)) || ...);
}

std::function<void()> UndoOfPlace(SceneObject& object) {
    const Transform& place = object.GetTransform();
    return [&object, position = place.LocalPosition(), rotation = place.LocalRotation(), scale = place.LocalScale(),
            active = object.ActiveSelf(), tag = object.Tag(), layer = object.Layer()] {
        object.GetTransform().SetLocalPose(position, rotation);
        object.GetTransform().SetLocalScale(scale);
        object.SetActive(active);
        object.SetTag(tag);
        object.SetLayer(layer);
    };
}

std::function<void()> UndoOfBody(Body& now) {
    return [body = Ref(&now), kinematic = now.Kinematic(), falls = now.UsesGravity(), mass = now.Mass(),
            frozen = now.Frozen()] {
        if (!body) return;
        if (!body->Kinematic()) body->SetVelocity({}), body->SetSpin({});
        body->SetKinematic(kinematic);
        body->SetUsesGravity(falls);
        body->SetMass(mass);
        body->SetFrozen(frozen);
    };
}

std::function<void()> UndoOfMaterials(Renderer& now) {
    const List<Material*> shared = now.SharedMaterials();
    return [renderer = Ref(&now), kept = std::vector<Ref<Material>>(shared.begin(), shared.end())] {
        std::vector<Material*> materials;
        for (const Ref<Material>& material : kept) materials.push_back(material.Get());
        if (renderer) renderer->SetSharedMaterials(materials);
    };
}

}  // namespace

std::optional<bool> IsEnabled(const Component& component) {
    std::optional<bool> enabled;
    AsOneOf<const Behaviour, const Collider, const Renderer>(component, [&](auto& it) { enabled = it.Enabled(); });
    return enabled;
}

bool SetEnabled(Component& component, bool enabled) {
    return AsOneOf<Behaviour, Collider, Renderer>(component, [&](auto& it) { it.SetEnabled(enabled); });
}

std::span<const TypeRecord* const> EngineObjectSandbox::GuardedTypes() const {
    static const TypeRecord* const types[] = {&RecordOf<Object>(), &RecordOf<ui::doc::Element>()};
    return types;
}

int32_t EngineObjectSandbox::Version() const {
    const auto session = ModSession::Active();
    return int32_t(Time::Frame() * 397 ^ (session ? std::hash<ModScriptPtr>()(session->Current()) : 0));
}

EngineObjectSandbox::Ownership EngineObjectSandbox::OwnerOf(const Transform& transform) const {
    const IScriptLevelObjects* const level = EngineScripting::Options().level;
    const ModRuntime* const runtime = EngineScripting::runtime.Get();
    for (const Transform* each = &transform; each; each = each->Parent()) {
        SceneObject* const object = &each->GetObject();
        if (adopted_.contains(object)) return {ScriptObjectOwner::Spawned, object};
        if (runtime && runtime->PrefabKey(object)) return {ScriptObjectOwner::Template, object};
        if (level && level->IsLevelObject(*each)) return {ScriptObjectOwner::Level, object};
    }
    return {};
}

ScriptObjectAccess EngineObjectSandbox::AccessOf(const Value& value) {
    using enum ScriptObjectAccess;
    if (auto* material = value.To<Material>()) return Grants(*material) ? Full : None;
    if (value.To<Texture>() || value.To<Sprite>()) return Full;
    const auto* const component = value.To<Component>();
    SceneObject* const object = component ? &component->GetObject() : value.To<SceneObject>();
    const auto [owner, root] = object ? OwnerOf(object->GetTransform()) : Ownership();
    if (owner == ScriptObjectOwner::Level && ModSession::Active()) Snapshot(*object, *root);
    if (root) return Full;
    const IScriptLevelObjects* const level = EngineScripting::Options().level;
    if (!object || !level) return None;
    if (!component) return level->IsHandle(*object) ? Read : None;
    // Scripts may ask a collider that a ray has met whose it is.
    for (const Transform* each = &object->GetTransform(); value.To<Collider>() && each; each = each->Parent())
        if (level->IsHandle(each->GetObject())) return Read;
    return None;
}

std::string EngineObjectSandbox::AdviceOn(const Value&) const {
    const IScriptLevelObjects* const level = EngineScripting::Options().level;
    return level ? level->HandleAdvice() : "";
}

bool EngineObjectSandbox::Grants(Material& material) {
    const auto uses = [&](const Ref<SceneObject>& object, Where where) {
        return object && std::ranges::any_of(object->GetAll<Renderer>(where, Inactive::Include), [&](Renderer* renderer) {
                   return std::ranges::count(renderer->SharedMaterials(), &material) > 0;
               });
    };
    if (IsScriptMaterial(&material)) return true;
    if (std::ranges::none_of(snapshots_, [&](const auto& each) { return uses(each.first, Where::Here); }) &&
        std::ranges::none_of(adopted_, [&](const auto& each) { return uses(each, Where::Below); }))
        return false;
    materials_.insert(&material);
    return true;
}

bool EngineObjectSandbox::IsScriptMaterial(Material* material) const { return materials_.contains(material); }

void EngineObjectSandbox::Snapshot(SceneObject& object, SceneObject& root) {
    const auto [entry, isNew] = snapshots_.try_emplace(&object);
    if (!isNew) return;
    auto& [parent, undo, materials] = entry->second;
    parent = object.GetTransform().Parent();
    undo.push_back(UndoOfPlace(object));
    for (Component* component : object.GetAll<Component>(Where::Here, Inactive::Include)) {
        if (const std::optional<bool> enabled = IsEnabled(*component))
            undo.push_back([it = Ref(component), enabled] {
                if (it) SetEnabled(*it, *enabled);
            });
        if (auto* body = dynamic_cast<Body*>(component)) undo.push_back(UndoOfBody(*body));
        if (auto* renderer = dynamic_cast<Renderer*>(component)) {
            undo.push_back(UndoOfMaterials(*renderer));
            for (Material* material : renderer->SharedMaterials()) materials.emplace_back(material);
        }
    }
    if (touched_.insert(&root).second) touched.Raise(root);
}

void EngineObjectSandbox::Adopt(SceneObject* object) {
    if (!object || object->IsDestroyed()) return;
    std::erase_if(adopted_, [](const auto& each) { return !each; });
    adopted_.insert(object);
    touched.Raise(*object);
}

void EngineObjectSandbox::Restore() {
    // All objects are detached first, since a former parent may lie below its child now.
    for (const auto& [object, snapshot] : snapshots_)
        if (object && object->GetTransform().Parent() != snapshot.parent.Get())
            object->GetTransform().SetParent(nullptr, Keep::Local);
    for (const auto& [object, snapshot] : snapshots_) {
        for (const Ref<Material>& material : snapshot.materials) materials_.erase(material);
        if (object && object->GetTransform().Parent() != snapshot.parent.Get())
            object->GetTransform().SetParent(snapshot.parent.Get(), Keep::Local);
        for (const auto& undo : snapshot.undo)
            if (object) undo();
    }
    for (const Ref<Material>& material : materials_) Destroy(material.Get());
    Forget();
}

void EngineObjectSandbox::Forget() {
    snapshots_.clear();
    materials_.clear();
    adopted_.clear();
    touched_.clear();
}

}  // namespace game
