#pragma once

#include <string>

#include "engine/core/cancel.h"

namespace game {

struct AiJobRequest {
    std::string op, kind;
    bool ui = false;
};

struct AiJobStart {
    std::string jobId{};
    std::string error{};    // "not_logged_in", "no_model" (the server never has one) or "unavailable"
    std::string message{};  // a text for the player
    bool Ok() const { return !jobId.empty() && error.empty(); }
};

struct AiTurnResult {
    std::string responseJson{};
    std::string error{};  // "job_expired", "turns_exhausted", "budget", "busy", "provider" or "failed"
};

// The way to a language model. A job is one request of the player, with a few turns. Calls block and come from several
// threads at once. They throw engine::Cancelled when asked to stop, and anything else when nobody could be reached.
class IAiModelClient {
public:
    virtual ~IAiModelClient() = default;

    virtual AiJobStart Start(const AiJobRequest&, const engine::Cancel&) = 0;
    virtual AiTurnResult Turn(const std::string& jobId, const std::string& requestJson, const engine::Cancel&) = 0;
    virtual void Finish(const std::string& jobId, bool ok, const std::string& reason) = 0;
};

}  // namespace game
