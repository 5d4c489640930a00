#pragma once

#include <memory>
#include <string>

#include "engine/net/http_listener.h"

namespace game {

// Lets testers on this machine look into the running game and change it, with any program that speaks HTTP: see the page of
// this folder. Only games that were started with --development have it. Whoever asks needs the token of the day, which lies in
// a file that only the player can read.
class LocalIdeServer {
public:
    LocalIdeServer();
    ~LocalIdeServer();

    int Port() const { return listener_->Port(); }

private:
    void Take(const std::shared_ptr<engine::HttpCall>&);  // on a thread of the listener

    const std::string token_;
    std::unique_ptr<engine::HttpListener> listener_;
};

}  // namespace game
