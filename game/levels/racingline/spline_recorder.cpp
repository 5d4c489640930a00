#include "game/levels/racingline/spline_recorder.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {

// metres: how far the points lie before and behind the line that give it its direction at the ends
constexpr float kLead = 10, kFurtherLead = 15;

SplineRecorderSession::SplineRecorderSession(float snapshotInterval, Transform& target)
    : snapshotInterval_(snapshotInterval), target_(&target), body_(target.Get<Body>()) {}

void SplineRecorderSession::UpdateRecording() {
    if (!target_) return;
    std::vector<Vec3>& points = recorded_.controlPoints;
    const Vec3 position = target_->Position(), forward = target_->Forward();
    const bool isReversing = body_ && Dot(Normalise(body_->Velocity()), forward) < -0.1f;
    if (isReversing) RemoveLastNodeIfClose(position);
    else if (points.empty()) points = {position - forward * kLead, position};
    else if (DistanceSinceLastPoint() > snapshotInterval_)
        points.push_back(points.back() + Normalise(position - points.back()) * snapshotInterval_);
}

// A recording begins only when the target leaves roughly in the direction in which it looks.
bool SplineRecorderSession::IsBeyondInitialPoints(Vec3 position) const {
    const std::vector<Vec3>& points = recorded_.controlPoints;
    return points.size() != 2 || Dot(Normalise(points[1] - points[0]), Normalise(position - points[0])) > 0.1f;
}

float SplineRecorderSession::DistanceSinceLastPoint() const {
    if (!target_ || recorded_.Count() == 0 || !IsBeyondInitialPoints(target_->Position())) return 0;
    return Distance(recorded_.controlPoints.back(), target_->Position());
}

void SplineRecorderSession::RemoveLastNodeIfClose(Vec3 position) {
    std::vector<Vec3>& points = recorded_.controlPoints;
    if (points.size() >= 3 && Dot(Normalise(points.back() - points[points.size() - 2]), position - points.back()) < -1)
        points.pop_back();
}

void SplineRecorderSession::StopRecording() {
    if (!target_ || recorded_.Count() == 0) return;
    for (const float ahead : {kLead, kFurtherLead})
        recorded_.controlPoints.push_back(target_->Position() + target_->Forward() * ahead);
}

void SplineRecorder::StartRecording(Transform& truck) {
    onStartRecording.Raise();
    recordingSession_.emplace(snapshotInterval, truck);
}

void SplineRecorder::OnUpdate() {
    if (recordingSession_) recordingSession_->UpdateRecording();
}

void SplineRecorder::StopRecording() {
    if (!recordingSession_) return;
    recordingSession_->StopRecording();
    std::vector<Vec3> points = std::exchange(recordingSession_, {})->RecordedPoints().controlPoints;
    if (points.empty()) return onRecordCancel.Raise();

    points.pop_back();
    for (std::size_t i = 2; i < points.size(); i++)
        points[i] = RacingLineEditorHelper::GetOnGroundPos(points[i]) + Vec3::Up();
    spline.controlPoints = std::move(points);
    onStopRecording.Raise();
}

void SplineRecorder::CancelRecording() {
    if (std::exchange(recordingSession_, {})) onRecordCancel.Raise();
}

int SplineRecorder::GetTotalRecordingDistance() const {
    return IsRecording() ? int(RecordingSpline().Length()) + int(recordingSession_->DistanceSinceLastPoint()) : 0;
}

void SplineRecorder::Describe(Type<SplineRecorder>& t) {
    t.Name("SplineRecorder").Base<Behaviour>();
    t.Field("m_snapshotInterval", &SplineRecorder::snapshotInterval);
}

}  // namespace game
