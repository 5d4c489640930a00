#include "game/levels/racingline/line_gizmos.h"

#include "engine/types/type.h"

using namespace engine;

namespace VYRFramework {

void RacingLineVisualGizmos::TurnOnVisuals() {
    m_lineRenderer->SetEnabled(true);
    m_needsRebuild = true;
}

void RacingLineVisualGizmos::TurnOffVisuals() { m_lineRenderer->SetEnabled(false); }

void RacingLineVisualGizmos::ChangeColour(Colour colour) {
    Values values = m_lineRenderer->Overrides();
    values.Set(Property("_Color"), colour);
    m_lineRenderer->SetOverrides(values);
}

void RacingLineVisualGizmos::OnLateUpdate() {
    if (m_lineRenderer->Enabled() && (std::exchange(m_needsRebuild, false) || m_splineRecorder->IsRecording())) Rebuild();
}

void RacingLineVisualGizmos::Rebuild() {
    const Transform* const truck = m_splineRecorder->Target();
    const std::vector<Vec3>& points = (truck ? m_splineRecorder->RecordingSpline() : m_splineRecorder->Spline).ControlPoints;
    const int last = int(points.size()) - 2;  // the point beyond it lies behind the finish
    m_renderPoints.clear();
    if (truck && last >= 0) m_renderPoints.push_back(points[0]);
    for (int i = 1; i < last; i++)
        for (int sample = 0; sample < m_samples; sample++)
            m_renderPoints.push_back(SplineCatmullRom::CatmullRom(
                points[i - 1], points[i], points[i + 1], points[std::min(i + 2, last)], float(sample) / float(m_samples)));
    if (last >= 1) m_renderPoints.push_back(points[last]);
    if (truck)
        m_renderPoints.push_back(KRB::RuntimeEditor::RacingLineEditorHelper::GetOnGroundPos(truck->Position()) -
                                 truck->Forward() + Vec3::Up());
    m_lineRenderer->SetPoints(m_renderPoints);
}

void RacingLineVisualGizmos::Describe(Type<RacingLineVisualGizmos>& t) {
    t.Name("RacingLineVisualGizmos").Base<Behaviour>();
    t.Field("m_lineRenderer", &RacingLineVisualGizmos::m_lineRenderer);
    t.Field("m_splineRecorder", &RacingLineVisualGizmos::m_splineRecorder);
    t.Field("m_samples", &RacingLineVisualGizmos::m_samples);
}

}  // namespace VYRFramework
