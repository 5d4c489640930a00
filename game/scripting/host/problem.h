#pragma once

#include <deque>
#include <functional>
#include <map>
#include <set>

#include "game/framework/localization/culture.h"
#include "game/scripting/behaviours/script_behaviour.h"
#include "game/scripting/host/time_spent.h"

namespace game {

using TextMap = std::map<std::string, std::string, std::less<>>;

// A message for the player. A host translates it by its kind, and uses its own text in place of the English one.
struct ModProblem {
    std::string kind;  // empty for a plain error
    std::string phrase;
    ScriptArguments args{};
    std::string path{};

    std::string Format(const std::string& phrase, const CultureInfo& = CultureInfo::English()) const;
    std::string Message() const { return Format(phrase); }
    std::string Text() const { return path.empty() ? Message() : path + ": " + Message(); }
};

// One loaded script in a session.
class ModScript {
public:
    const std::string entryId, path;
    const ScriptBehaviour behaviour;
    const bool isMode;
    TextMap files;

    bool disabled = false, stoppedByLimit = false;
    std::optional<ModProblem> stopReason;
    std::string lastError;

private:
    friend class ModSession;
    friend class ModSessionCallbacks;
    ModScript(std::string entryId, std::string path, ScriptBehaviour behaviour, bool isMode, TextMap files)
        : entryId(std::move(entryId)),
          path(std::move(path)),
          behaviour(std::move(behaviour)),
          isMode(isMode),
          files(std::move(files)) {}

    bool started_ = false;  // its Start has been called
    std::deque<double> errorTimes_;
    TimeSpent spent_;
    std::set<std::string, std::less<>> calledMethods_;
    // Identifies the script to its callbacks. They may be stored in the script's own fields, so they must not keep the
    // script alive.
    const std::shared_ptr<void> token_ = std::make_shared<char>();
};
using ModScriptPtr = std::shared_ptr<ModScript>;

// Spares the player a text that was just shown, and a limit that the same script has met before.
class ModReporter {
public:
    explicit ModReporter(std::function<void(const ModProblem&)> show = {}) : show_(std::move(show)) {}

    void Error(std::string message) { Report({"", std::move(message)}); }
    void Report(const ModProblem&);
    void Limit(const ModScript*, std::string kind, std::string phrase, ScriptArguments = {});
    void Reset();

private:
    std::function<void(const ModProblem&)> show_;
    std::optional<std::string> lastText_;
    std::set<std::string> limitKeys_;
};

using LimitReporter = std::function<void(std::string kind, std::string phrase, ScriptArguments)>;

}  // namespace game
