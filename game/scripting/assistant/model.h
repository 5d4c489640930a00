#pragma once

#include "game/scripting/assistant/run.h"

namespace game {

struct AiToolCall {
    std::string id, name, arguments;  // the arguments are JSON
};

struct AiTurnReply {
    std::string text{};
    std::vector<AiToolCall> calls{};
    bool refused = false;
    Json::Map message{};  // the model's reply, which must be added to the conversation unchanged
};

// The language model, as the steps of a request talk to it.
struct AiModel {
    // Sends the messages to the model, and returns its reply. If the run has no job yet, opens one first. Throws AiStop or
    // engine::Cancelled.
    static AiTurnReply Turn(AiRun&, const Json::List& messages, const Json::List& tools, int64_t maxTokens,
                            bool wantsJson = false);

    static Json::Map ChatMessage(std::string_view role, std::string_view content);

    // All parameters are texts. Those whose description begins with "Optional" may be missing.
    using Parameter = std::pair<std::string_view, std::string_view>;
    static Json::Map BuildToolSchema(std::string_view name, std::string_view description,
                                     const std::vector<Parameter>& parameters = {});
};

}  // namespace game
