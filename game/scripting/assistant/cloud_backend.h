#pragma once

#include <functional>

#include "engine/core/error.h"
#include "game/framework/io/json.h"
#include "game/scripting/assistant/model_client.h"

namespace game {

enum class AiCloudFailure { Transport, NotLoggedIn, Refused };

struct AiCloudException : engine::Error {
    AiCloudException(AiCloudFailure failure, std::string message) : Error(std::move(message)), failure(failure) {}
    AiCloudFailure failure;
};

// Reaches the model through the functions of the game's backend: a turn is handed in, and asked for each second.
class CloudAiBackend final : public IAiModelClient {
public:
    // Begins a call, and returns at once. `done` gets the result, or a failure: AiCloudException tells its kind. Any thread.
    using Done = std::function<void(Json result, std::exception_ptr failure)>;
    using Call = std::function<void(std::string function, Json::Map parameters, engine::Cancel, Done)>;

    explicit CloudAiBackend(Call call, double pollSeconds = 1) : call_(std::move(call)), pollSeconds_(pollSeconds) {}

    AiJobStart Start(const AiJobRequest&, const engine::Cancel&) override;
    AiTurnResult Turn(const std::string& jobId, const std::string& requestJson, const engine::Cancel&) override;
    void Finish(const std::string& jobId, bool ok, const std::string& reason) override;  // does not wait

    // The code with which a function has refused, such as "[BUDGET]". It may be anywhere in the message. "": there is none.
    static std::string CodeIn(std::string_view message);

private:
    struct Reply {
        Json::Map result{};
        // failed: there is no result. reached: the service has answered, if only with an error
        bool failed = false, reached = true;
        std::string code{}, message{};
    };
    // With `unwanted`, the call isn't interrupted by a cancellation. Instead, `unwanted` gets its result.
    using Unwanted = std::function<void(const Json::Map& result)>;
    Reply Try(const std::string& function, const Json::Map& parameters, const engine::Cancel&, const Unwanted& = {}) const;

    const Call call_;
    const double pollSeconds_;
};

}  // namespace game
