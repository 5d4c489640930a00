#pragma once

#include "game/scripting/sandbox/object_gate.h"
#include "game/scripting/scene/options.h"

namespace engine {
class Material;
}

namespace game {

enum class ScriptObjectOwner { None, Level, Spawned, Template };

// Scripts may use the objects of the level, what they spawned, and their templates. They may only look at handles, such as
// // trucks, and all else is null to them. An object of the level is remembered as it was when a script first saw it.
class EngineObjectSandbox final : public IScriptObjectSandbox {
public:
    struct Ownership {
        ScriptObjectOwner owner = ScriptObjectOwner::None;
        engine::SceneObject* root = nullptr;
    };
    Ownership OwnerOf(const engine::Transform&) const;  // the nearest owner at or above this object
    void Adopt(engine::SceneObject*);
    bool IsScriptMaterial(engine::Material*) const;

    void Restore();  // puts the level back to what it was, and forgets the changes
    void Forget();

    std::span<const engine::TypeRecord* const> GuardedTypes() const override;
    int32_t Version() const override;
    ScriptObjectAccess AccessOf(const engine::Value&) override;
    std::string AdviceOn(const engine::Value&) const override;

    engine::Event<engine::SceneObject&> touched;  // raised with a root object before scripts can change it

private:
    struct ObjectSnapshot {
        engine::Ref<engine::Transform> parent;
        std::vector<std::function<void()>> undo;  // undoes all changes except that of the parent
        std::vector<engine::Ref<engine::Material>> materials;
    };
    void Snapshot(engine::SceneObject&, engine::SceneObject& root);
    bool Grants(engine::Material&);

    std::set<engine::Ref<engine::SceneObject>> adopted_, touched_;
    std::map<engine::Ref<engine::SceneObject>, ObjectSnapshot> snapshots_;
    std::set<engine::Ref<engine::Material>> materials_;
};

// Behaviours, colliders and renderers can be switched off. For others: empty, and false.
std::optional<bool> IsEnabled(const engine::Component&);
bool SetEnabled(engine::Component&, bool);

}  // namespace game
