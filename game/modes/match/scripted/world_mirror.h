#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/event.h"
#include "engine/net/session/state.h"
#include "game/modes/match/scripted/level_objects.h"
#include "game/scripting/scene/world_host.h"

namespace engine {
class Body;
class Renderer;
}  // namespace engine
namespace game {

// An object that a script has changed: one of the level's, or a copy that the script has made.
struct ScriptPropState {
    enum Flag : uint8_t { Active = 1, Coloured = 2 };

    ScriptObjectKey key = {};
    int32_t spawnSeq = 0;
    uint8_t flags = 0, jumps = 0, colouredRenderer = 0;  // `jumps` counts moves that are not to be followed smoothly
    uint32_t renderers = 0, colour = 0;                  // bits: which of its first 32 renderers are on
    engine::Vec3 position = {}, scale = {};
    engine::Quat rotation = {};

    bool IsEmpty() const { return !key.hash && !spawnSeq; }
    bool SameProp(const ScriptPropState& other) const { return key == other.key && spawnSeq == other.spawnSeq; }
};

struct ScriptSpawnedProp {
    ScriptObjectKey original;  // of the level, or the hash of a key of the catalogue
    bool isFromLevel = false;
    int32_t seq = 0;  // 0: this place is free
    engine::Vec3 position;
    engine::Quat rotation;
};

// Repeats on all screens what scripts do to the level on the host: objects that move, turn, grow, vanish or change colour,
// copies, and gravity.
class ScriptWorldMirror final : public IScriptWorldHost {
public:
    // How many objects may differ from the level at a time, be they moved, coloured, hidden or shown; and how many copies
    // there may be
    static constexpr int PropCap = 80, SpawnCap = LocalScriptWorldHost::MaxSpawned;

    explicit ScriptWorldMirror(engine::NetworkBehaviour& runner) : runner_(runner) {}

    void Begin();      // the level stands, and nothing has changed yet
    void HostBegin();  // scripts are about to start on this peer. What an earlier host's have done is undone
    void Update();     // call it each frame
    void End();        // undoes all changes to the level

    engine::SceneObject* Spawn(engine::SceneObject* original, engine::Vec3 position, engine::Quat rotation) override;
    void Despawn(engine::SceneObject*) override;
    void SetVisible(engine::SceneObject* object, bool visible) override { local_->SetVisible(object, visible); }
    void SetGravity(float metresPerSecond2) override;

private:
    struct Look {
        engine::Vec3 position, scale;
        engine::Quat rotation;
        bool active = false;
        uint32_t renderers = 0;
        std::vector<engine::Colour> colours = {};
    };
    struct Changed {  // an object that the host's scripts have changed
        Look before;
        std::vector<engine::Ref<engine::Renderer>> renderers;
        int entry = -1;
    };
    struct Bound;  // on other peers: an object that follows the host's

    static Look LookOf(const engine::SceneObject&, const std::vector<engine::Ref<engine::Renderer>>&);
    static ScriptPropState StateOf(const Look& now, const Look& before);
    void Watch(engine::SceneObject&);
    void SendChanges();
    void Send(engine::SceneObject&, Changed&);
    ScriptPropState IdentityOf(const engine::SceneObject&) const;

    void FollowSpawns();
    void MakeCopy(int entry, const ScriptSpawnedProp&);
    void FollowProps();

    engine::NetworkBehaviour& runner_;
    engine::NetArray<ScriptPropState, PropCap> netProps_{&runner_};
    engine::NetArray<ScriptSpawnedProp, SpawnCap> netSpawned_{&runner_};
    engine::Net<int> netSpawnSeq_{&runner_};
    engine::Net<bool> netGravitySet_{&runner_};
    engine::Net<float> netGravity_{&runner_};

    std::optional<ScriptLevelObjects> level_;
    std::optional<LocalScriptWorldHost> local_;
    engine::Vec3 gravityBefore_;

    std::map<engine::Ref<engine::SceneObject>, Changed> changed_;
    engine::Subscription touched_;
    double nextSend_ = 0;

    struct Copy {
        int32_t seq = 0;
        engine::Ref<engine::SceneObject> object = {};
    };
    std::array<Copy, SpawnCap> copies_;
    double nextCopy_ = 0;  // real seconds
    std::array<std::shared_ptr<Bound>, PropCap> bound_;
};

}  // namespace game
