#pragma once

#include <optional>

#include "engine/core/event.h"
#include "engine/physics/body.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/transform.h"
#include "game/levels/racingline/spline.h"

namespace game {

// Drops a point whenever its target has gone far enough, and takes the last one back when it reverses past it.
class SplineRecorderSession {
public:
    SplineRecorderSession(float snapshotInterval, engine::Transform& target);

    void UpdateRecording();  // adds or removes one point at most
    void StopRecording();    // adds two points ahead of the target

    const SplineCatmullRom& RecordedPoints() const { return recorded_; }
    float DistanceSinceLastPoint() const;
    const engine::Transform* Target() const { return target_.Get(); }

private:
    bool IsBeyondInitialPoints(engine::Vec3) const;
    void RemoveLastNodeIfClose(engine::Vec3);

    SplineCatmullRom recorded_;
    float snapshotInterval_;
    engine::Ref<engine::Transform> target_;
    engine::Ref<engine::Body> body_;
};

// Records a drive as a line. The line that it had stays until the recording is stopped.
class SplineRecorder final : public engine::Behaviour {
public:
    static constexpr int kLeastPoints = 5;  // needed for a start, two splits and a finish

    float snapshotInterval = 10;  // metres
    SplineCatmullRom spline;

    engine::Event<> onStartRecording, onStopRecording, onRecordCancel;

    void StartRecording(engine::Transform& truck);
    void StopRecording();  // replaces the spline, unless nothing was recorded
    void CancelRecording();

    bool IsRecording() const { return recordingSession_.has_value(); }
    bool IsValid() const { return IsRecording() && RecordingSpline().Count() >= kLeastPoints; }
    // Only call it while recording
    const SplineCatmullRom& RecordingSpline() const { return recordingSession_->RecordedPoints(); }
    const engine::Transform* Target() const { return IsRecording() ? recordingSession_->Target() : nullptr; }
    int GetTotalRecordingDistance() const;  // metres

    void OnUpdate() override;
    static void Describe(engine::Type<SplineRecorder>&);

private:
    std::optional<SplineRecorderSession> recordingSession_;
};

}  // namespace game
