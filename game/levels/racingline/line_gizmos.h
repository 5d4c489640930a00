#pragma once

#include "engine/render/lines.h"
#include "game/levels/racingline/spline_recorder.h"

namespace game {

// Draws the line of a recorder: while it records, up to the truck.
class RacingLineVisualGizmos final : public engine::Behaviour {
public:
    engine::Ref<engine::LineRenderer> lineRenderer;
    engine::Ref<SplineRecorder> splineRecorder;
    int samples = 10;  // samples of the curve between two points

    void TurnOnVisuals();  // draws the line again and shows it
    void TurnOffVisuals();
    void ChangeColour(engine::Colour);

    void OnLateUpdate() override;
    static void Describe(engine::Type<RacingLineVisualGizmos>&);

private:
    void Rebuild();

    std::vector<engine::Vec3> renderPoints_;
    bool needsRebuild_ = true;
};

}  // namespace game
