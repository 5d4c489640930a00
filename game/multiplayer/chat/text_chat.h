#pragma once

#include <deque>
#include <map>
#include <string>

#include "engine/core/event.h"
#include "engine/net/session/call.h"
#include "engine/net/session/network_object.h"

namespace game {

// The text chat of a session, from the room through the match. It keeps the last lines.
class MultiplayerTextChat final : public engine::NetworkBehaviour {
public:
    static constexpr int MaxChatRows = 50, kLongest = 160;  // lines that are kept; bytes in a message
    static inline engine::Ref<MultiplayerTextChat> current;

    struct Line {
        std::string author;  // empty: the game itself
        std::string text;    // written by a stranger, so tags in it must have no effect
        double at;           // when it was written, in real time
    };
    const std::deque<Line>& Lines() const { return lines_; }
    static inline constinit engine::Event<> onLine;

    void SendChat(std::string_view text);  // sends the text to all players, with harmless words in place of offensive ones
    void DisplaySystemMessage(std::string message);  // shown on this peer only
    void WithdrawSystemMessage(std::string_view);    // removes the last message with this text, since it isn't true any more

    void OnSpawned() override;
    void OnDespawned(bool) override;
    static void Describe(engine::Type<MultiplayerTextChat>&);

private:
    void Take(engine::Sender, std::string text);
    void LearnNames();
    void TellLeft(engine::PlayerRef);
    void Add(std::string author, std::string text);

    engine::Remote<std::string> rpcSendMessageToClients_{this, engine::From::Anyone, engine::To::All,
                                                         &MultiplayerTextChat::Take};
    std::deque<Line> lines_;
    std::map<engine::PlayerRef, double> quietUntil_;  // players who write too much are muted until then
    std::map<engine::PlayerRef, std::string> names_;  // a player's own object is gone before we hear that they have left
    engine::Subscription roomSays_, playerLeft_;
};

}  // namespace game
