#pragma once

#include "engine/render/lines.h"
#include "game/levels/racingline/spline_recorder.h"

namespace VYRFramework {

// Draws the line of a recorder: while it records, up to the truck.
class RacingLineVisualGizmos final : public engine::Behaviour {
public:
    engine::Ref<engine::LineRenderer> m_lineRenderer;
    engine::Ref<SplineRecorder> m_splineRecorder;
    int m_samples = 10;  // between two points

    void TurnOnVisuals();  // and draws it anew
    void TurnOffVisuals();
    void ChangeColour(engine::Colour);

    void OnLateUpdate() override;
    static void Describe(engine::Type<RacingLineVisualGizmos>&);

private:
    void Rebuild();

    std::vector<engine::Vec3> m_renderPoints;
    bool m_needsRebuild = true;
};

}  // namespace VYRFramework
