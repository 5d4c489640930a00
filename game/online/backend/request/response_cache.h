#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/date_time.h"
#include "engine/net/parse/command.h"

namespace game {

// Identifies a cached answer.
struct CachedParseCommand {
    std::string uri;  // of a cloud function it ends in "functions/" and the name
    std::string method;
    engine::Parse::Map data;  // the parameters
};

// Cached answers, by their whole request, so that no session gets answers of another one. In memory only.
class CachedHttpRequests {
public:
    std::optional<engine::Bytes> TryGet(const engine::WebRequest&, engine::DateTime now);
    void Add(engine::WebRequest, const engine::Parse::Command&, engine::Bytes answer, engine::DateTime expires);
    void Remove(const std::function<bool(const CachedParseCommand&)>&);
    std::size_t Count() const { return entries_.size(); }

    // Answers expire together, at the next multiple of so many whole minutes since midnight UTC.
    static engine::DateTime ExpiryOf(engine::DateTime now, int cacheSeconds);

private:
    struct CachedHttpRequest {
        engine::WebRequest request;
        CachedParseCommand command;
        engine::Bytes data;
        engine::DateTime expires;
    };
    std::vector<CachedHttpRequest> entries_;  // few: each look-up sweeps out what has expired
};

}  // namespace game
