#pragma once

#include <optional>

#include "game/driving/racingline/track_progress_tracker.h"

namespace game {

class WaypointRenderer;

// Leads the player's truck by arrows on the ground: onto the line that is nearest to it, and along it. Whoever has strayed
// is led back to where they left it.
class GuideRibbon final : public engine::Behaviour {
public:
    float width = 1.5f;                    // metres from the middle to either side
    float lookAhead = 60, joinAhead = 20;  // metres of the line that it shows; how far ahead a strayed truck comes back

    void OnUpdate() override;
    void OnDisable() override { End(); }
    static void Describe(engine::Type<GuideRibbon>&);

private:
    void Begin(RacingLine&, engine::Vec3 truck);
    void End();

    engine::Ref<RacingLine> line_;
    engine::Ref<WaypointRenderer> ribbon_;
    std::optional<TrackProgressTracker> tracker_;
    std::optional<engine::Vec3> drawnFrom_;
};

}  // namespace game
