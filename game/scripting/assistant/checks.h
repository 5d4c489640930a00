#pragma once

#include <expected>

#include "game/scripting/assistant/request.h"

namespace game {

// A request that has passed all checks, in the form that the operations need.
struct AiCheckedRequest {
    std::string op, kind{}, prompt{}, path{}, code{};
    std::optional<NameList> errors{};
    bool ui = false;
    Json::List properties{};            // maps, unchanged from the request
    std::optional<Json::Map> device{};  // describes the player's screen
    std::string summary{};
    NameList capabilities{};
    int round = 1;
    std::string language{};
    std::vector<AiAnswer> answers{};
    std::optional<std::string> notes{};
    std::vector<AiRecent> recent{};
};

// Requests come from pages and players: nothing reaches a model before it passes here.
struct AiChecks {
    static constexpr int MaxPromptChars = 4000, MaxCodeChars = 20000, MaxErrors = 20, MaxPathChars = 200,
                         MaxSummaryChars = 300, MaxProperties = 64, MaxCapabilities = 32, MaxDeviceChars = 4000,
                         MaxRound = 10, MaxAnswers = 16, MaxAnswerChars = 300, MaxNotesChars = 4000, MaxRecent = 10;

    // Returns the first problem in words if a check fails
    static std::expected<AiCheckedRequest, std::string> Check(const Json& request);
    static bool IsWorkspacePath(std::string_view);
    static bool IsOperation(std::string_view);
    static bool IsWriting(std::string_view op);  // whether the operation's answer consists of files
};

}  // namespace game
