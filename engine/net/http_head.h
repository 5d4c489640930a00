#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/net/web.h"

namespace engine {

// The head of a request that we have received.
struct HttpHead {
    std::string method, target;
    Headers headers;
    int bodySize = 0;

    // Nothing: it is broken, or its body is too large. The text ends before the empty line.
    static std::optional<HttpHead> Read(std::string_view text);

    // Every web page that is open on this machine can send requests to us, also by a host name that its owner points here.
    // False for those.
    bool FromHere() const;
    bool HasToken(std::string_view token) const;
};

}  // namespace engine
