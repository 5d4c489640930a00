#pragma once

#include <memory>

namespace engine {
class Body;
}

// Changes that zones make to the objects inside. Each lasts as long as its result is kept. Zones may overlap and be left in
// any order: when the last one lets go, everything is as it was before the first.
namespace game {

class Wheels;

using ZoneHold = std::shared_ptr<void>;

[[nodiscard]] ZoneHold WithoutGravity(engine::Body&);
// if there are several holds, the first decides
[[nodiscard]] ZoneHold WithDamping(engine::Body&, float drag, float spinDrag, int layer);
[[nodiscard]] ZoneHold WithGrip(Wheels&, float factor);          // the factors of several holds are multiplied
[[nodiscard]] ZoneHold WithLoopAssist(Wheels&, float strength);  // if there are several holds, the last decides

}  // namespace game
