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
    int touched = 0;     // the tick; 0: no thing
    engine::Vec3 position;
    engine::Quat rotation;
};

// What trucks push about in a level lies the same for everybody: whoever has touched a thing last tells where it goes, and
// elsewhere it is drawn there. On each player's object; the host's speaks for bots, too.
class PushedProps final : public engine::NetworkBehaviour {
public:
    static constexpr int kMost = 48;  // things that one player tells about at a time; the others stay where they are

    static void Begin();  // on every peer, once the level stands and before anything in it has moved, or on coming back
    static void End();
    static void Restore(
        int tick);  // on every peer: all stands where it did at first, whatever was told of it before that tick

    // The player who moved this: the truck's driver, or whoever touched the thing last. Nobody: it fell by itself.
    static engine::PlayerRef MovedBy(const engine::Body&);
    static engine::Vec3 StartOf(const engine::Transform& part);  // where this stood when the level was new

    void OnTick() override;
    void OnNetworkFrame() override;
    static void Describe(engine::Type<PushedProps>&);

private:
    static void Inherit(engine::PlayerRef left);

    static inline engine::Subscription leaving_;
    static inline int restored_ = 0;  // the tick
    engine::NetArray<PushedProp, kMost> netPushed_{this};
    std::array<engine::Ref<LooseThing>, kMost> known_;  // elsewhere
};

}  // namespace game
