#pragma once

#include "game/qa/benches/tyre_bench.h"

namespace game {

// Drops six loaded tyres, each leaning another way. It works all out when it starts, writes a table for each into the folder
// "TyreDrop", and then shows them fall, again and again.
class TyreDropTest final : public TyreBench {
public:
    float sprungMass = 2000;                         // kg on each
    float dropClearance = 0.5f, caseSpacing = 2.6f;  // metres
    float duration = 3;                              // seconds

    void OnStart() override;
    void OnUpdate() override;
    void OnGui() override;

    static void Describe(engine::Type<TyreDropTest>&);

private:
    struct Record {
        TyreLattice::HubState hub;
        std::vector<Vec3> nodes;
        float lowest;
    };
    using Run = std::vector<Record>;

    Run Simulate(float x, engine::Quat attitude) const;
    void MoveHub(TyreLattice::HubState&, const TyreLattice&) const;
    std::string Metrics(const Run&) const;
    void WriteTables();

    std::vector<Run> runs_;
    std::string metrics_, csvDir_ = "—";
    double playClock_ = 0;
    std::size_t playhead_ = 0;
};

}  // namespace game
