#pragma once

#include <array>

#include "engine/core/event.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"

namespace engine {
class Body;
class Transform;
}  // namespace engine

namespace game {

class LooseThing;

struct PushedProp {
    engine::Vec3 start;  // identifies the thing on all machines
    int touched = 0;     // tick of the last touch; 0: this entry is unused
    engine::Vec3 position;
    engine::Quat rotation;
};

// Keeps objects that trucks push at the same place for everybody: the player who has touched one last reports its position,
// and the others show it there. On each player's object. The host's also reports for bots.
class PushedProps final : public engine::NetworkBehaviour {
public:
    static constexpr int kMost = 48;  // things that one player tells about at a time; the others stay where they are

    static void Begin();  // on every peer, once the level stands and before anything in it has moved, or on coming back
    static void End();
    // On every peer: puts everything back to its first place, and ignores reports from before that tick
    static void Restore(int tick);

    // The player who moved this: the truck's driver, or whoever touched the thing last. Nobody: it fell by itself.
    static engine::PlayerRef MovedBy(const engine::Body&);
    static engine::Vec3 StartOf(const engine::Transform& part);  // where this part was when the level was loaded

    void OnTick() override;
    void OnPhysics() override;
    static void Describe(engine::Type<PushedProps>&);

private:
    static void Inherit(engine::PlayerRef left);

    static inline engine::Subscription leaving_;
    static inline int restored_ = 0;  // the tick of the last Restore
    engine::NetArray<PushedProp, kMost> netPushed_{this};
    // For each place in the owner's report, the thing on this peer that it is about
    std::array<engine::Ref<LooseThing>, kMost> known_;
};

}  // namespace game
