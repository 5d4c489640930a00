#include "game/levels/racingline/line_gizmos.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {

void RacingLineVisualGizmos::TurnOnVisuals() {
    lineRenderer->SetEnabled(true);
    needsRebuild_ = true;
}

void RacingLineVisualGizmos::TurnOffVisuals() { lineRenderer->SetEnabled(false); }

void RacingLineVisualGizmos::ChangeColour(Colour colour) {
    Values values = lineRenderer->Overrides();
    values.Set(Property("_Color"), colour);
    lineRenderer->SetOverrides(values);
}

void RacingLineVisualGizmos::OnLateUpdate() {
    if (lineRenderer->Enabled() && (std::exchange(needsRebuild_, false) || splineRecorder->IsRecording())) Rebuild();
}

void RacingLineVisualGizmos::Rebuild() {
    const Transform* const truck = splineRecorder->Target();
    const std::vector<Vec3>& points = (truck ? splineRecorder->RecordingSpline() : splineRecorder->spline).controlPoints;
    const int last = int(points.size()) - 2;  // the last point lies behind the finish, and isn't shown
    renderPoints_.clear();
    if (truck && last >= 0) renderPoints_.push_back(points[0]);
    for (int i = 1; i < last; i++)
        for (int sample = 0; sample < samples; sample++)
            renderPoints_.push_back(SplineCatmullRom::CatmullRom(
                points[i - 1], points[i], points[i + 1], points[std::min(i + 2, last)], float(sample) / float(samples)));
    if (last >= 1) renderPoints_.push_back(points[last]);
    if (truck)
        renderPoints_.push_back(RacingLineEditorHelper::GetOnGroundPos(truck->Position()) - truck->Forward() + Vec3::Up());
    lineRenderer->SetPoints(renderPoints_);
}

void RacingLineVisualGizmos::Describe(Type<RacingLineVisualGizmos>& t) {
    t.Name("RacingLineVisualGizmos").Base<Behaviour>();
    t.Field("m_lineRenderer", &RacingLineVisualGizmos::lineRenderer);
    t.Field("m_splineRecorder", &RacingLineVisualGizmos::splineRecorder);
    t.Field("m_samples", &RacingLineVisualGizmos::samples);
}

}  // namespace game
