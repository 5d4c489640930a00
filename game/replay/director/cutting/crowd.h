#pragma once

#include <span>

#include "game/replay/director/cutting/direction.h"

// The stands: they swell with the moments, hold their breath in a balancing act, and judge the result.
namespace game::directing {

void AddCrowd(Direction&);

struct CrowdCue {
    float time, hold, level;
};

// Uses as few keys as possible
std::vector<ReplayCrowdKey> CrowdEnvelope(std::span<const CrowdCue>, float start, float end);

}  // namespace game::directing
