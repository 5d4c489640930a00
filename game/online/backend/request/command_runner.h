#pragma once

#include "engine/net/parse/command.h"
#include "game/online/backend/request/response_cache.h"

namespace game {

// Carries every request to the backend: answers from its cache, and sends again after silence or a failed gateway.
// All its times are real ones, so it works in a pause too.
class ParseCommandRunner final : public engine::Parse::Runner {
public:
    CachedHttpRequests cachedRequests;
    float requestsPerSecond = 0;

    static void Install();  // a new one takes over all commands of the library
    static ParseCommandRunner& Current();

    engine::Task<engine::Parse::Answer> Run(engine::Parse::Command, engine::Parse::RunOptions, engine::Cancel) override;

private:
    engine::Task<engine::WebReply> ExecuteAsync(engine::WebRequest, engine::Parse::RunOptions, bool creates, engine::Cancel);
    void CountRequest();

    int requests_ = 0;  // requests since lastCalculation_, to warn of too many
    double lastCalculation_ = 0;
};

namespace ParseUtil {

// Call it after changing something on the server, to drop cached answers that are out of date. Without a predicate, all are
// dropped.
//     ClearLocalCache([&](const auto& call) { return call.uri.ends_with("GetLevel_v3") && call.data["id"].Text() == id; });
void ClearLocalCache(const std::function<bool(const CachedParseCommand&)>& predicate = {});

}  // namespace ParseUtil
}  // namespace game
