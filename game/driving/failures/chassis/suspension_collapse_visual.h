#pragma once

#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "game/driving/failures/undo.h"

namespace game {

class TruckRoot;
class Wheel;

// Shows that the spring of a corner is ruined, and lets the driver feel it: presses the chassis down there, and squashes the
// shocks. All that ends with this component.
class SuspensionCollapseVisual final : public engine::Behaviour {
public:
    void Init(TruckRoot&, int corner);
    void SetStage(int stage, bool sim);
    void SnapPin(bool sim);  // lets the two nearest pins fall off. Works only once

    void OnPhysics() override;
    void OnLateUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<SuspensionCollapseVisual>&);

private:
    struct Shock {
        engine::Ref<engine::Transform> shown;
        engine::Vec3 baseScale;
    };
    struct ShearedPin {
        Undo hidden;
        Owned<engine::SceneObject> copy;
    };

    engine::Vec3 ForcePoint() const;
    void Squash(float length) const;

    engine::Ref<TruckRoot> car_;
    engine::Ref<Wheel> wheel_;
    int corner_ = 0;
    std::vector<Shock> shocks_;
    std::vector<ShearedPin> pins_;
    bool pinSnapped_ = false;
    float targetFraction_ = 0, currentFraction_ = 0;  // share of the chassis' weight
    float targetCollapse_ = 1, currentCollapse_ = 1;  // share of the shocks' length
    float settle_ = 3;                                // how fast both reach their target, per second
};

}  // namespace game
