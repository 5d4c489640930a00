#pragma once

#include <map>
#include <optional>

#include "game/framework/io/json.h"
#include "game/scripting/diagnostic.h"
#include "game/scripting/sandbox/policy.h"

// The game's requests to the assistant, and its replies. Empty texts mean that there is none.
namespace game {

struct AiRecent {  // an earlier request about the same script
    std::string op, prompt, summary;
};

// A question of the assistant with the player's answer. Without an answer, the question is still open. Without a question,
// the text is something else that the player said.
struct AiAnswer {
    std::string question, answer;
};

struct AiProperty {  // a setting of the script
    std::string name, type;
    std::optional<double> min{}, max{};
    std::string help{};
    Json value{};
};

struct AiRequest {
    // "create", "tweak", "fix", "explain", "adjust" its settings, "style" its screen, or "clarify" before it is made.
    std::string op;
    std::string kind{};                // "mode" or "mod"; "": by its path
    std::string prompt{};              // the player's words
    std::string path{};                // path in the workspace. Only "create" and "clarify" do without one
    std::string code{};                // "": the code that the workspace has
    std::optional<NameList> errors{};  // messages of the compiler, if it was asked. An empty list: the script compiles
    bool ui = false;                   // true: the script shall put something on the screen
    std::vector<AiProperty> properties{};
    std::string summary{};     // summary of the last change
    std::string deviceJson{};  // an object about the screen: "width", "height", "safeArea", "panel", "reserved"
    NameList capabilities{};   // what the game can do, as far as templates may require it
    int round = 0;             // how many rounds of questions there were, from 1
    std::vector<AiAnswer> answers{};
    std::string language{};              // the language in which the player is asked
    std::optional<std::string> notes{};  // about the script's design, kept with it. "": none yet, but they are wanted
    std::vector<AiRecent> recent{};
};

struct AiProgress {
    std::string stage;  // "clarify", "level", "docs", "files", "reading", "thinking", "compiling" or "proposed"
    std::string text;
};

struct AiQuestion {
    std::string id, text;
    NameList choices{};
    int recommended = -1;  // index in `choices`
};

struct AiEdit {
    std::string path, code;  // the whole file
    bool compiles = false;
    std::vector<ScriptDiagnostic> diagnostics{};
};

struct AiResult {
    bool ok = false;
    int status = 0;
    std::string error{}, message{};  // a code as "ai_busy", and a text for the player

    std::string requestId{}, op{}, kind{};
    int rounds = 0;
    int64_t inputTokens = 0, outputTokens = 0;
    std::string provider{}, model{};

    std::vector<AiEdit> edits{};
    std::string summary{}, explanation{};
    Json::Map set{};         // settings and their new values
    bool needsCode = false;  // true: changing values isn't enough
    bool ready = false;      // true: there are no questions
    std::vector<AiQuestion> questions{};
    bool final = false;  // true: these are the last questions
    std::optional<std::string> notes{};

    static AiResult Failure(int status, std::string error, std::string message) {
        return {.status = status, .error = std::move(error), .message = std::move(message)};
    }
};

struct AiSettings {
    std::string model = "gpt-6-luna";
    std::map<std::string, std::string> models{};  // models for single operations. All others use `model`
    bool level = true;                            // true: the assistant may look at the open level
    int levelLookups = 3;
    bool clarify = true;
    int clarifyQuestions = 3, clarifyRounds = 2;
    int notesChars = 1200;
    int recentRequests = 5, recentRequestChars = 300, recentTotalChars = 1200;
    double requestTimeout = 240;  // seconds
    bool oneShot = false;         // true: it writes in one turn, without tools
    std::map<std::string, int> maxRounds{{"create", 10}, {"tweak", 6}, {"fix", 6}, {"explain", 3}};
    int maxTokensPerRequest = 150000;
};

}  // namespace game
