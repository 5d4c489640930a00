#pragma once

#include <optional>

#include "engine/physics/query.h"
#include "engine/scene/behaviour.h"
#include "game/driving/failures/effects/plume.h"
#include "game/driving/failures/undo.h"

namespace game {

class TruckRoot;

// A sump that leaks from this object: drops fall and spray back. Under a truck that stands a puddle grows; one that drives
// leaves splats. Severity 0 is a seep, more is a heavy leak.
class OilLeakTrail final : public engine::Behaviour {
public:
    void Init(TruckRoot&, int severity);
    void SetSeverity(int severity) { severity_ = std::max(severity_, severity); }
    void StopLeaking();  // stops the leak for good

    void OnUpdate() override;
    void OnDestroy() override { puddle_ = {}; }

    static void Describe(engine::Type<OilLeakTrail>&);

private:
    struct Flow;
    struct Puddle {
        engine::Ref<engine::SceneObject> deposit;
        Owned<engine::SceneObject> ripple;
        engine::Vec3 anchor, aspect;
        float diameter = 0;
        double rippleStart = 0, nextRipple = 0;
    };

    const Flow& Now() const;
    void UpdateFlowParticles();
    void Drip();
    void BeginPuddle(const engine::Hit& ground);
    void AnimatePuddle();

    engine::Ref<TruckRoot> truck_;
    Plume drops_, spray_;
    int severity_ = 0;
    double nextDrop_ = 0, nextSplat_ = 0;
    std::optional<engine::Vec3> lastGroundPoint_;
    Puddle puddle_;  // the puddle that is still growing
};

}  // namespace game
