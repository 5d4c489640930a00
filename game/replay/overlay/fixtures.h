#pragma once

#include "engine/render/texture.h"
#include "game/replay/overlay/elements.h"

namespace game {
class ReplayPlayer;
}

namespace game::overlays {

// The graphics that no overlay asks for: the badge of instant replays, and the band of chevrons that hides a cut.
class Fixtures {
public:
    explicit Fixtures(Element& document);

    void Brand(const ReplayBranding&, engine::Texture* logo);
    bool EvaluateReplayBug(const ReplayPlayer&);                  // true: it can be seen
    bool EvaluateStinger(const ReplayPlayer&, float frameWidth);  // true: it can be seen

private:
    Element &bug_, &bugClip_, &bugCard_, &stinger_, &chevrons_;
};

}  // namespace game::overlays
