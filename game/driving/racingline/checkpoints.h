#pragma once

#include <functional>

#include "engine/physics/collider.h"
#include "game/driving/racingline/racing_line.h"

namespace game {
class TruckRoot;

// Whether a truck, known by one of its colliders, is in the gate of a node. A timed gate counts only from its line on.
bool IsInGate(const TrackNode&, const engine::Collider& truck);
// Whether the truck has driven by beside that gate, which can no longer count before the truck comes back.
bool HasMissedGate(RacingLine&, int node, const engine::Collider& truck);
// How much counts of the metres that a truck has come along its line: none beyond a gate that it has yet to pass.
float CountedWay(RacingLine&, float metres);

// Watches one truck on one line. Gates only count in their order. Their times are written into the nodes of the line.
class CheckpointBehaviour final : public engine::Behaviour {
public:
    void EnableAll(bool enabled) { SetEnabled(enabled); }
    void Destroy();  // the gate no longer counts anything
    static void DestroyAll();

    void OnPhysics() override;
    static void Describe(engine::Type<CheckpointBehaviour>&);

private:
    friend struct CheckpointSetup;

    bool MayFinish(int node) const;
    void Count(int node);
    void NoteTime(int node, float ago) const;  // notes that the truck passed this node `ago` seconds back

    engine::Ref<RacingLine> racingLine_;
    engine::Ref<TruckRoot> vehicle_;
    engine::Ref<engine::Collider> collider_;
    std::function<void(int)> onCheckpointReached_;
    float started_ = 0;
};

// Begins a run. The function gets the index of each node whose gate has counted, inside the physics step.
struct CheckpointSetup {
    CheckpointSetup(game::RacingLine&, TruckRoot&, std::function<void(int)> onCheckpointReached, float startTime);

    engine::Ref<game::RacingLine> racingLine;
    engine::Ref<TruckRoot> vehicle;
    engine::Ref<CheckpointBehaviour> behaviour;
};

}  // namespace game
