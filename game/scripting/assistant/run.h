#pragma once

#include "engine/core/cancel.h"
#include "engine/core/error.h"
#include "game/scripting/assistant/checks.h"
#include "game/scripting/ide/profile.h"

namespace game {

struct AiKit;

struct AiFileEntry {
    std::string path, code;
    std::vector<ScriptDiagnostic> diagnostics{};  // only errors. If there are none, the script compiles
};

// A request that is being answered. All steps read and change it, on the thread of the request.
struct AiRun {
    const AiKit& kit;  // what all requests share
    AiCheckedRequest request;
    const ScriptBundleKind* kind = nullptr;
    bool strict = false;  // true: files that are not finished count for nothing
    std::function<void(const AiProgress&)> progress{};
    engine::Cancel token{};  // cancelled by the caller, or when the time is up

    std::string jobId{}, model{};      // set by the first exchange with the model
    std::vector<AiFileEntry> files{};  // in the order in which they came
    std::string explanation{};         // an explanation, or a summary of what was written
    int turns = 0;
    int64_t inputTokens = 0, outputTokens = 0;

    int status = 0;
    std::string error{}, message{};  // why it failed
    bool finished = false;

    std::optional<Json::Map> set{};
    bool needsCode = false;
    Json::List questions{};
    bool final = false;
    std::optional<std::string> notes{};

    std::string levelSummary{};  // "": the level plays no part
    int lookupsUsed = 0;
    std::vector<std::pair<std::string, std::string>> lookupLog{};  // questions to the level, with their answers

    void Report(std::string_view stage, std::string_view text) const;
    bool LookupsLeft() const;
    std::string LevelBlock(int budget) const;  // like the function of IAiLevelLookups; "" without a level
    std::string LevelInstruction() const;
    const AiFileEntry* FileAt(std::string_view path) const;
    std::string_view KindWord() const { return kind ? std::string_view(kind->id) : "script"; }
};

// Ends a request from within. An empty message: that of the code.
struct AiStop : engine::Error {
    AiStop(int status, std::string code, std::string message = {})
        : Error(message.empty() ? code : message), status(status), code(std::move(code)), message(std::move(message)) {}
    int status;
    std::string code, message;
};

}  // namespace game
