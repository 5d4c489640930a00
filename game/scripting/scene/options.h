#pragma once

#include "engine/core/flags.h"
#include "engine/input/key.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/scripting/host/session.h"

namespace game {
class ScriptUi;
}

// What the game lets scripts do in the scene.
namespace game {

using engine::operator|;
using engine::operator&;

enum class EngineScriptFeature {
    None = 0,
    EnginePolicy = 1,  // the engine's components, but for those that reach beyond a level
    DenyNotes = 2,     // errors say what to use instead
    PhysicsQueries = 4,
    Objects = 8,
    Messages = 16,
    Coroutines = 32,
    PlayerPrefs = 64,
    Application = 128,
    Resources = 256,
    Input = 512,
    UiToolkit = 1024,
    RestoreOnEnd = 2048,
    Storage = 4096,
    All = 8191,
};
constexpr void AreFlags(EngineScriptFeature) {}

class IScriptLevelObjects {
public:
    virtual ~IScriptLevelObjects() = default;

    virtual bool IsLevelObject(const engine::Transform&) const = 0;
    virtual std::vector<engine::SceneObject*> LevelObjects() const = 0;
    // True for an object that isn't the level's, but that scripts may keep, compare and hand to trusted types: a truck.
    virtual bool IsHandle(const engine::SceneObject&) const { return false; }
    virtual std::string HandleAdvice() const { return {}; }  // advice for scripts that want to do more with such an object
};

// The game mode's part in changing the world.
class IScriptWorldHost {
public:
    virtual ~IScriptWorldHost() = default;

    virtual engine::SceneObject* Spawn(engine::SceneObject* original, engine::Vec3 position, engine::Quat rotation) = 0;
    virtual void Despawn(engine::SceneObject*) = 0;
    virtual void SetVisible(engine::SceneObject*, bool visible) = 0;
    virtual void SetGravity(float metresPerSecond2) = 0;
};

class IScriptAssetCatalog {
public:
    virtual ~IScriptAssetCatalog() = default;

    virtual bool Loaded() const = 0;
    virtual std::vector<std::string> KeysNamed(const std::string& path, bool folder) const = 0;
    virtual engine::SceneObject* Instantiate(const std::string& key, engine::Transform& parent, const std::string& name) = 0;
};

// Input that the game keeps for itself. Scripts never see it pressed.
class IScriptReservedInput {
public:
    virtual ~IScriptReservedInput() = default;

    virtual const std::set<engine::Key>& Keys() const = 0;
    virtual const std::set<std::string>& Buttons() const = 0;
    virtual bool IsReservedPoint(engine::Vec2 screenPoint) const = 0;
};

// Everything that the pointers refer to must outlive the options.
struct EngineScriptingOptions {
    bool Has(EngineScriptFeature feature) const { return (features & feature) == feature; }

    EngineScriptFeature features = EngineScriptFeature::None;
    IScriptLevelObjects* level = nullptr;
    std::function<IScriptWorldHost*()> world{};           // null while no mode runs
    std::function<engine::SceneObject*()> localPlayer{};  // the truck of the player at this screen
    IScriptAssetCatalog* assets = nullptr;
    IScriptReservedInput* reservedInput = nullptr;
    game::ScriptUi* scriptUi = nullptr;  // null: scripts show no documents
    std::set<std::string, std::less<>> addableComponents{
        "Engine.Body",           "Engine.BoxCollider",       "Engine.SphereCollider", "Engine.CapsuleCollider",
        "Engine.MeshCollider",   "Engine.FixedJoint",        "Engine.HingeJoint",     "Engine.SpringJoint",
        "Engine.CharacterJoint", "Engine.ConfigurableJoint", "Engine.ConstantForce",  "Engine.Light",
        "Engine.AudioSource",    "Engine.ParticleSystem",    "Engine.TrailRenderer",  "Engine.LineRenderer"};
    std::string addableComponentsText =
        "Scripts can add physics components (Body, colliders, joints, ConstantForce), Light, AudioSource, ParticleSystem, "
        "TrailRenderer and LineRenderer.";
    int maxAddedComponents = 64;
    int maxAssetTemplates = 16;
    std::string logPrefix = "[Script] ";
    std::function<bool()> showsDebugLines{};  // whether an author tests; none: never
};

}  // namespace game
