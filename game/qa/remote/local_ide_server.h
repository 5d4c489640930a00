#pragma once

#include <memory>
#include <string>

#include "engine/net/beacon.h"
#include "engine/net/http_listener.h"

namespace game {

// Lets testers on this machine look into the running game and change it, with any program that speaks HTTP: see the page of
// this folder. Only games that were started with --development have it. Whoever asks needs the token of the day, which lies in
// a file that only the player can read. Other machines get in only when the game was started with GRAVELMAW_LOOK_IN, a token
// that they know; it then also tells the local network where it is.
class LocalIdeServer {
public:
    LocalIdeServer();
    ~LocalIdeServer();

    int Port() const { return listener_->Port(); }

private:
    explicit LocalIdeServer(const std::string& network);
    void Take(const std::shared_ptr<engine::HttpCall>&);  // on a thread of the listener

    const std::string token_;
    std::unique_ptr<engine::HttpListener> listener_;
    std::unique_ptr<engine::Beacon> beacon_;
};

}  // namespace game
