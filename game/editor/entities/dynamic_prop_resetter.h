#pragma once

#include "engine/core/task.h"
#include "engine/physics/body.h"
#include "engine/scene/behaviour.h"
#include "game/editor/saving/scene_edit_data.h"

namespace game {

// The game modes in which a group of objects is shown.
enum class GamemodeLayer { None = 0, Freestyle = 1, Freeroam = 2, Drag = 4, FloorIsLava = 8, All = 15 };
constexpr void AreFlags(GamemodeLayer) {}
void Describe(engine::Type<GamemodeLayer>&);

// For the component with which a level's maker switches the physics of a prop off.
class IPhysicsSwitch {
public:
    virtual ~IPhysicsSwitch() = default;
    virtual bool PhysicsEnabled() const = 0;
};

// Beside the body of a prop that trucks can knock about. It knows where the prop was placed, and puts it back there when a run
// begins and when the editor returns to editing. The body is frozen until the first run. Hundreds of props in one place stay
// so: physics could not bear them.
class DynamicPropResetter final : public engine::Behaviour, public IRestoreCallback {
public:
    bool isPropRoot = true;               // false: it is a part of a prop, and its place there never changes
    bool recordTransformOnAwake = false;  // also records the place of props that appear during a run
    bool networkControlled = false;       // true: the network moves the prop, so it is never reset here

    // Stops all props, with `restore` at their places; a physics step later they are loose and asleep. With `delayIfNoRecord`
    // those that don't know their place yet follow as soon as they do.
    static void InvokeResetAll(bool restore, bool delayIfNoRecord = false);
    void ForceResetProps(bool restore);
    // While somebody edits and game time goes on, holds all loose props where they were built, new ones too.
    static void HoldAll(bool held);
    static bool AreAllHeld();
    // True: physics may move the prop, if nobody holds it and the budget for touches allows it. False: it is frozen.
    void SetLoose(bool);

    void OnRestore() override { RecordTransformState(); }
    void OnAwake() override;
    void OnDestroy() override;

    static void Describe(engine::Type<DynamicPropResetter>&);

private:
    bool HasPhysics() const;
    void RecordTransformState();
    void RestoreTransformState();
    void Stop();
    void OnPlayStateChanged(bool playing);
    void OnResetRequested() { ForceResetProps(true); }
    engine::Task<> RecordSoon();
    engine::Task<> LoosenSoon();
    std::size_t Touches() const;

    engine::Ref<engine::Body> rigidbody_;
    engine::Vec3 originalPosition_;  // relative to its parent
    engine::Quat originalRotation_;
    bool hasRecord_ = false, resetOnRecord_ = false;
    std::size_t touches_ = 0;  // how many touches the budget counts for it while it is loose
    engine::Task<> loosening_;
};

}  // namespace game
