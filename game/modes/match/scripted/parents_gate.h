#pragma once

namespace engine {
class NetworkBehaviour;
}
namespace game {

// With online chat off, no stranger's words reach the player, and none of theirs a stranger. But players' own modes can show words, and
// buttons can spell them. So such a game stays only in private matches that it has found by a friend's code, or hosts, and only if
// a parent has let that code in. Each match has a gate.
class ParentsGate {
public:
    void Update(const engine::NetworkBehaviour& match);  // each frame
    static bool IsOpen();
    static void TurnAway();  // leaves the session, and tells why

private:
    double next_ = 0;
    bool asks_ = false;
};

}  // namespace game
