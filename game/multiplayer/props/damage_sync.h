#pragma once

#include <deque>
#include <vector>

#include "engine/core/event.h"
#include "engine/net/session/call.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"
#include "game/driving/factory/truck_spawn_payload.h"
#include "game/multiplayer/session/answer_limit.h"

namespace game {

class DamageTarget;
class FoldWatch;
struct ReliableDataSet;

// Makes objects in a level look equally dented for all players. Each peer only dents objects with its own trucks, and
// reports every hit to the others, or the whole shape of objects that fold.
// On the object that runs a match: its host tells players who join later about earlier damage.
class NetworkDamageSync final : public engine::NetworkBehaviour {
public:
    static constexpr std::size_t MaxHits = 100;  // how many hits of one mesh are sent to players who join later

    void Begin();  // call it on every peer, once the level stands and before anything in it has moved
    void End();
    void Restore(int tick);  // on every peer: repairs everything, and ignores reports from before that tick

    void OnUpdate() override;
    void OnDespawned(bool) override { End(); }
    void OnDestroy() override { End(); }
    static void Describe(engine::Type<NetworkDamageSync>&);

private:
    using Vec3 = engine::Vec3;

    struct Dented {
        engine::Ref<DamageTarget> mesh;
        // The mesh's first position. Together with its index among its siblings, it identifies the mesh on all peers
        Vec3 start;
        engine::Subscription hits;
    };

    struct Told {
        engine::Ref<DamageTarget> mesh;
        TruckHit hit;
        engine::PlayerRef by;  // nobody: the damage is older than this player's stay
        bool isFirst = false;  // the first blow that ever hit the mesh
    };

    DamageTarget* MeshAt(Vec3 start, int childId) const;
    FoldWatch* FoldAt(Vec3 start) const;
    void Watch(DamageTarget&);
    void Dent(engine::Sender, Vec3 start, TruckHit);
    void DentNext();
    void Fold(engine::Sender, Vec3 start, int tick, engine::Bytes shape);
    void TellAll(engine::Sender newcomer);
    void Receive(const ReliableDataSet&);

    engine::Remote<Vec3, TruckHit> rpcDent_{this, engine::From::Anyone, engine::To::Others, &NetworkDamageSync::Dent};
    engine::Remote<Vec3, int, engine::Bytes> rpcFold_{this, engine::From::Anyone, engine::To::Others,
                                                      &NetworkDamageSync::Fold};
    engine::Remote<> rpcAskForAll_{this, engine::From::Anyone, engine::To::Authority, &NetworkDamageSync::TellAll};

    std::vector<Dented> meshes_;
    std::vector<engine::Ref<FoldWatch>> folds_;
    std::deque<Told> told_;  // blows by others that this game has yet to repeat
    engine::Subscription earlier_;
    AnswerLimit answers_;
    bool hasBegun_ = false;
    bool isUntold_ = false;  // whether this peer still lacks the damage from before it joined
    double nextQuestion_ = 0;
    bool repeating_ = false;  // true while it applies a hit that another peer has reported
};

}  // namespace game
