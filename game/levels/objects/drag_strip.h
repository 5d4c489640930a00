#pragma once

#include <functional>
#include <vector>

#include "engine/core/colour.h"
#include "engine/scene/behaviour.h"
#include "game/driving/racingline/racing_line.h"

namespace engine {
class Material;
}

// The parts of a drag strip in an arena.
namespace game {

class TruckRoot;

// One lane of the strip.
class DragLine final : public engine::Behaviour {
public:
    engine::Ref<engine::Transform> dragStart;
    engine::Ref<RacingLine> racingLine;

    float TrackLength() const;  // metres; 0 without a line

    static void Describe(engine::Type<DragLine>&);
};

// Where a split time is taken. Its lights are yellow until it has been passed, then green.
class DragSplitsEntity final : public engine::Behaviour {
public:
    std::vector<engine::Ref<engine::SceneObject>> lights;

    void Passed() { Light({0, 1, 0, 1}); }
    void NotYetPassed() { Light({1, 0.92156863f, 0.015686275f, 1}); }

    void OnDestroy() override;
    static void Describe(engine::Type<DragSplitsEntity>&);

private:
    void Light(engine::Colour);

    engine::Ref<engine::Material> material_;  // shared by all its lights
};

// Sees to it that a truck stops at the start, and neither overshoots nor drives off.
class StagingArea final : public engine::Behaviour {
public:
    enum class StagingError { Distance, Disallowed, Time, FalseStart };

    std::vector<engine::Ref<engine::Collider>> allowedAreas, disallowedAreas;  // triggers
    float maxDistanceFromAllowed = 25;                                         // metres

    // Each handler is called at most once. A truck that was staged can still fail.
    void Stage(TruckRoot&, std::function<void(TruckRoot&)> staged, std::function<void(TruckRoot&, StagingError)> failed);

    void OnAwake() override;
    static void Describe(engine::Type<StagingArea>&);

private:
    void Entered(bool allowed, const engine::Collider& other);
    void Check();
    void Fail(StagingError);

    std::function<void(TruckRoot&)> onStagingStaged_;
    std::function<void(TruckRoot&, StagingError)> onStagingFailed_;
    engine::Ref<TruckRoot> truck_;
    bool waitingForStop_ = false;
    double timeStopped_ = 0;  // when the truck was last seen moving
};

}  // namespace game
