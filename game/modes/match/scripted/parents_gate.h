#pragma once

namespace engine {
class NetworkBehaviour;
}
namespace game {

// With online chat off, players read no words of strangers, and strangers read none of theirs. But scripted modes can show
// words, and their buttons can spell them. So with online chat off, this game only stays in private matches that it hosts or
// has joined by a friend's code, and only if a parent has allowed that code. Each match has a gate.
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
