#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <string_view>

#include "engine/net/beacon.h"
#include "engine/net/http_listener.h"

namespace game {

// Lets testers on this machine look into the running game and change it, with any program that speaks HTTP: see the page of
// this folder. Only games that were started with --development have it. Whoever asks needs a token, which is new at each
// start // and lies in a file that only the player can read. Other machines get in only when the game was started with
// GRAVELMAW_LOOK_IN, a token that they know; it then also tells the local network where it is.
class LocalIdeServer {
public:
    LocalIdeServer();
    ~LocalIdeServer();

    // The address of the page with live pictures, for a browser on the machine that asked for it at `host`. It opens once.
    // Main thread.
    static std::string Invite(const std::string& host);

    int Port() const { return listener_->Port(); }

private:
    explicit LocalIdeServer(const std::string& network);
    void Take(const std::shared_ptr<engine::HttpCall>&);  // called on a thread of the listener

    bool Admit(std::string_view target);

    const std::string token_;
    std::mutex mutex_;
    std::string ticket_;  // valid for a single visit
    std::unique_ptr<engine::HttpListener> listener_;
    std::unique_ptr<engine::Beacon> beacon_;
};

}  // namespace game
