#pragma once

#include <vector>

#include "engine/net/session/state.h"
#include "game/screens/designer/posters/poster_assignment.h"

namespace game {

// The posters on the walls of a room are those of its host, for all. Where the host has none, all see their own. It stands
// on the room's network object, so a new host's posters come when the host changes.
class HostPosters final : public engine::NetworkBehaviour {
public:
    void OnSpawned() override;
    void OnAuthorityChanged() override { Publish(); }
    static void Describe(engine::Type<HostPosters>&);

private:
    void Publish();
    void Show();

    static constexpr int kMost = 4;
    // Sorted by the keys of their slots
    engine::NetArray<engine::NetText<40>, kMost> netEventIds_{this, &HostPosters::Show};
    std::vector<engine::Ref<PosterAssignment>> slots_;
};

}  // namespace game
