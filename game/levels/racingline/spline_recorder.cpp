#include "game/levels/racingline/spline_recorder.h"

#include "engine/types/type.h"

using namespace engine;

namespace VYRFramework {

constexpr float kLead = 10, kFurtherLead = 15;  // metres: of the points that give the line its direction at the ends

SplineRecorderSession::SplineRecorderSession(float snapshotInterval, Transform& target)
    : snapshotInterval_(snapshotInterval), target_(&target), body_(target.Get<Body>()) {}

void SplineRecorderSession::UpdateRecording() {
    if (!target_) return;
    std::vector<Vec3>& points = recorded_.ControlPoints;
    const Vec3 position = target_->Position(), forward = target_->Forward();
    const bool isReversing = body_ && Dot(Normalise(body_->Velocity()), forward) < -0.1f;
    if (isReversing) RemoveLastNodeIfClose(position);
    else if (points.empty()) points = {position - forward * kLead, position};
    else if (DistanceSinceLastPoint() > snapshotInterval_)
        points.push_back(points.back() + Normalise(position - points.back()) * snapshotInterval_);
}

// At first the target must leave roughly the way it looks.
bool SplineRecorderSession::IsBeyondInitialPoints(Vec3 position) const {
    const std::vector<Vec3>& points = recorded_.ControlPoints;
    return points.size() != 2 || Dot(Normalise(points[1] - points[0]), Normalise(position - points[0])) > 0.1f;
}

float SplineRecorderSession::DistanceSinceLastPoint() const {
    if (!target_ || recorded_.Count() == 0 || !IsBeyondInitialPoints(target_->Position())) return 0;
    return Distance(recorded_.ControlPoints.back(), target_->Position());
}

void SplineRecorderSession::RemoveLastNodeIfClose(Vec3 position) {
    std::vector<Vec3>& points = recorded_.ControlPoints;
    if (points.size() >= 3 && Dot(Normalise(points.back() - points[points.size() - 2]), position - points.back()) < -1)
        points.pop_back();
}

void SplineRecorderSession::StopRecording() {
    if (!target_ || recorded_.Count() == 0) return;
    for (const float ahead : {kLead, kFurtherLead})
        recorded_.ControlPoints.push_back(target_->Position() + target_->Forward() * ahead);
}

void SplineRecorder::StartRecording(Transform& truck) {
    OnStartRecording.Raise();
    m_recordingSession.emplace(m_snapshotInterval, truck);
}

void SplineRecorder::OnUpdate() {
    if (m_recordingSession) m_recordingSession->UpdateRecording();
}

void SplineRecorder::StopRecording() {
    if (!m_recordingSession) return;
    m_recordingSession->StopRecording();
    std::vector<Vec3> points = std::exchange(m_recordingSession, {})->RecordedPoints().ControlPoints;
    if (points.empty()) return OnRecordCancel.Raise();

    points.pop_back();
    for (std::size_t i = 2; i < points.size(); i++)
        points[i] = KRB::RuntimeEditor::RacingLineEditorHelper::GetOnGroundPos(points[i]) + Vec3::Up();
    Spline.ControlPoints = std::move(points);
    OnStopRecording.Raise();
}

void SplineRecorder::CancelRecording() {
    if (std::exchange(m_recordingSession, {})) OnRecordCancel.Raise();
}

int SplineRecorder::GetTotalRecordingDistance() const {
    return IsRecording() ? int(RecordingSpline().Length()) + int(m_recordingSession->DistanceSinceLastPoint()) : 0;
}

void SplineRecorder::Describe(Type<SplineRecorder>& t) {
    t.Name("SplineRecorder").Base<Behaviour>();
    t.Field("m_snapshotInterval", &SplineRecorder::m_snapshotInterval);
}

}  // namespace VYRFramework
