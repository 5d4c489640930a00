#pragma once

#include <optional>

#include "engine/physics/query.h"
#include "engine/scene/behaviour.h"
#include "game/driving/failures/effects/plume.h"
#include "game/driving/failures/undo.h"

namespace game {

class CarController;

// A sump that leaks from this object: drops fall and spray back. Under a truck that stands a puddle grows; one that drives
// leaves splats. Severity 0 is a seep, more is a heavy leak.
class OilLeakTrail final : public engine::Behaviour {
public:
    void Init(CarController&, int severity);
    void SetSeverity(int severity) { _severity = std::max(_severity, severity); }
    void StopLeaking();  // for good

    void OnUpdate() override;
    void OnDestroy() override { _puddle = {}; }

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

    engine::Ref<CarController> _truck;
    Plume _drops, _spray;
    int _severity = 0;
    double _nextDrop = 0, _nextSplat = 0;
    std::optional<engine::Vec3> _lastGroundPoint;
    Puddle _puddle;  // the one that grows
};

}  // namespace game
