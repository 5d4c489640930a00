#pragma once

#include <functional>
#include <map>
#include <optional>

#include "engine/core/event.h"
#include "engine/net/session/ids.h"
#include "game/multiplayer/session/answer_limit.h"
#include "game/run/scripts/match_host.h"
#include "game/scripting/host/ui/mirror/mirror.h"

namespace engine {
class NetworkBehaviour;
}
namespace game {
struct ReliableDataSet;

// Shows the documents of the host's scripts on all other screens, applies there what scripts change about the game's own
// controls, and sends what players do in these documents back to the scripts. A payload to one player: version, the host's
// number (4 bytes), flags; with UiHasGameUI the length of that block (2 bytes) and the block; then the mirror's operations.
class ScriptUiLink {
public:
    static constexpr uint8_t UiWireVersion = 1, UiFull = 1, UiHasGameUI = 2;
    static constexpr std::size_t UiHeaderSize = 6;

    struct Ends {
        std::function<Truck(engine::PlayerRef)> truckOf;  // null: the player only watches
        std::function<int(engine::PlayerRef)> slotOf;     // -1: the player has no slot
        std::function<int(Truck)> slotOfTruck;            // -1: the truck has no slot
        std::function<void(const MirrorInput&)> send;     // sends to the host
        std::function<void()> askForAll;                  // the host, after something was lost
        MirrorSvgLoader images;
    };

    ScriptUiLink(const engine::NetworkBehaviour& runner, Ends);
    ~ScriptUiLink();

    void Update();  // call it each frame

    // On the host
    void Resync(engine::PlayerRef player) { peers_[player].asks = true; }
    void Take(engine::PlayerRef, const MirrorInput&);

private:
    struct Peer {
        int revision = 0, gameUIVersion = -1;
        bool synced = false, asks = false;
    };
    void Send();
    void SendTo(engine::PlayerRef, Peer&);
    bool SendBlock(engine::PlayerRef, Peer&, uint8_t flags, engine::Span gameUI, engine::Span ops) const;
    void Receive(const ReliableDataSet&);
    void AskForAll();

    const engine::NetworkBehaviour& runner_;
    const Ends ends_;
    ScriptUiMirror mirror_;
    doc::Ptr<doc::Element> layer_;
    engine::Subscription received_, chatSwitched_;
    std::map<engine::PlayerRef, Peer> peers_;
    AnswerLimit answers_;
    double nextSend_ = 0;
    int epoch_ = 0, revision_ = 0;
    bool asked_ = false;
};

}  // namespace game
