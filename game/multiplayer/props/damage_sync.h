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

// What trucks dent in a level is dented the same for everybody. Each peer lets only its own trucks dent things, and tells the
// others of every blow, or of the shape of what folds as a whole.
// On the object that runs a match: its host tells who comes later what has happened before.
class NetworkDamageSync final : public engine::NetworkBehaviour {
public:
    static constexpr std::size_t MaxHits = 100;  // of one mesh, that a latecomer gets

    void Begin();  // on every peer, once the level stands and before anything in it has moved
    void End();
    void Restore(int tick);  // on every peer: all is whole again, whatever was told of it before that tick

    void OnUpdate() override;
    void OnDespawned(bool) override { End(); }
    void OnDestroy() override { End(); }
    static void Describe(engine::Type<NetworkDamageSync>&);

private:
    using Vec3 = engine::Vec3;

    struct Dented {
        engine::Ref<DamageTarget> mesh;
        Vec3 start;  // by which all know it, with its number among its siblings
        engine::Subscription hits;
    };

    struct Told {
        engine::Ref<DamageTarget> mesh;
        TruckHit hit;
        engine::PlayerRef by;  // nobody: it happened before this game came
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
    bool isUntold_ = false;  // of what happened before it came
    double nextQuestion_ = 0;
    bool repeating_ = false;  // a blow that somebody else has told of
};

}  // namespace game
