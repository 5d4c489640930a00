#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/scene/behaviour.h"
#include "game/driving/racingline/flat.h"
#include "game/driving/racingline/path.h"

namespace game {

// A place that a line passes, about a metre above the ground. It may carry a gate.
struct TrackNode : Paths::Point {
    float rightDist = 0, leftDist = 0;    // together the depth of its gate; their difference moves the gate to the left
    float trackLeft = 0, trackRight = 0;  // room beside the line. 0 on all nodes: it is measured
    float lookAheadDistance = 5;
    bool isCheckpoint = false, isSplit = false, isStartLine = false, isFinishLine = false;
    float checkpointWidth = 0;
    bool isTightGate = false;
    float normalizedTargetSpeed = 1;  // share of the line's maxSpeed
    bool isJumpStart = false, isJumpEnd = false;
    std::optional<Vec3> customPos = {};  // none: the gate stands on the line

    // in this run: the game time at which the truck passed; seconds since the split before
    float checkpointReachTime = 0, checkpointSplitSpan = 0;

    bool IsTimed() const { return isSplit || isFinishLine; }
    bool IsGate() const { return isCheckpoint || IsTimed(); }
    Vec3 Forward() const { return Normalise(outTangent - inTangent); }
    engine::Quat Rotation() const { return Forward() == Vec3() ? engine::Quat() : engine::Quat::Look(Forward()); }
    Vec3 CentralPosition() const { return position + Cross(Forward(), Vec3::Up()) * (leftDist - rightDist); }

    static void Describe(engine::Type<TrackNode>&);
};

// A point of the line's path, with what the nodes around it say.
struct InterpolatedPoint {
    Vec3 position, forward;
    float interpolation;
    int prevNodeID, nextNodeID;
    float lookAhead, targetSpeed;
    bool insideJump, respawnable;
};

// The way of one truck round a track. It also keeps how far that truck has come in its run, so each has its own.
// Its path is built when it is first asked for, against the level as it stands then. Source files: racing_line.cpp, and
// corridor.cpp for the room beside it.
class RacingLine final : public engine::Behaviour {
public:
    std::vector<TrackNode> nodes;  // in driving order. After a change: RegenerateTrack
    bool looped = false;
    float interpDist = 1;  // metres between its points
    float maxSpeed = 25;   // m/s

    void RegenerateTrack();
    // a change of the last node always regenerates the track
    void SetNodePosition(int index, Vec3 newPosition, bool regenerate);

    const Paths::Path& Path();
    std::span<const InterpolatedPoint> InterpolatedPoints();
    Vec3 Lateral(int index) { return Cross(Vec3::Up(), FlattenAndNormalize(At(index).forward)); }  // level, to the right
    const InterpolatedPoint& At(int index) { return InterpolatedPoints()[std::size_t(index)]; }

    const InterpolatedPoint& GetClosestPoint(Vec3 position) {
        return At(Path().GetPointOnSpline(position).closestInterpolatedNode);
    }
    const InterpolatedPoint& GetClosestRespawnPoint(Vec3 position);
    const InterpolatedPoint& GetClosestRespawnNode(float progress, bool lookBehind);
    // The point this far ahead on the line, but not beyond its end
    Vec3 GetCurrentTargetPoint(Vec3 position, float lookAheadDistance);
    // The point that drivers there look at: `extra` metres farther than the line says. A loop goes on at its start
    Vec3 GetLookAheadPoint(Vec3 position, float extra);
    // the path without the stretch behind the finish, on which trucks roll out
    Paths::Path GetPreFinishLinePath(bool loop) const;
    bool IsOnTrack(Vec3 position, float threshold) {
        return Distance(GetClosestPoint(position).position, position) <= threshold;
    }

    // ---- The room beside it, in metres, by the index of a point ----
    void MeasureTrackWidth(
        // Measures only once. It keeps away from the other lane, or if they are equal, shares the room with it
        RacingLine* otherLane);
    bool HasAuthoredWidth() const;
    bool HasTrackWidth() const { return HasAuthoredWidth() || !measured_.empty(); }
    float CorridorLeft(int index) { return CorridorAt(index).left; }
    float CorridorRight(int index) { return CorridorAt(index).right; }
    Vec3 OffsetPoint(int index, Vec3 linePoint, float offset);  // `offset` metres to the right, or as far as there is room

    // ---- The run, kept by a CheckpointSetup ----
    int currentCheckpoint = 0;   // the node whose gate counts next; -1: there is none
    int previousCheckpoint = 0;  // the node of the last split
    bool finished = false;
    std::vector<int> splits;  // nodes at which the time is taken
    void ResetRun();

    int SplitCount() const;
    std::vector<float> CalculateSplitTimes();  // guesses the seconds from gate to gate
    float CalculateSegmentTime(int startIdx, int endIdx);

    struct Room {
        float left = 0, right = 0;
    };

    static void Describe(engine::Type<RacingLine>&);

private:
    void DescribePoints();
    bool JumpCheck(int point, int prevNode, int nextNode) const;
    void CalculateTangents();
    Room CorridorAt(int index);

    std::optional<Paths::Path> path_;
    std::vector<InterpolatedPoint> interpolatedPoints_;
    std::vector<Room> measured_;  // the measured room at each node; empty until it is measured
};

uint32_t DrivableLayers();

}  // namespace game
