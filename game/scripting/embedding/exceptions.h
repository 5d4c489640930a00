#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/error.h"
#include "game/scripting/diagnostic.h"

namespace game {

struct ScriptCompileException : engine::Error {
    explicit ScriptCompileException(std::vector<ScriptDiagnostic>);

    std::vector<ScriptDiagnostic> diagnostics;
};

// A failure of the machine itself: a missing member, a refusal of the sandbox, a budget that ran out.
struct ScriptRuntimeException : engine::Error {
    explicit ScriptRuntimeException(std::string message, std::optional<SourceLocation> location = {},
                                    std::exception_ptr inner = {})
        : Error(std::move(message), std::move(inner)), location(std::move(location)) {}
    static ScriptRuntimeException Limit(std::string message);

    std::optional<SourceLocation> location;
    bool isLimit = false;
};

// An exception of the scripts' library, thrown by a script or by the library: TypeName() is "OverflowException", say.
struct ScriptLibraryException : engine::Error {
    ScriptLibraryException(std::string typeName, std::string message, std::exception_ptr inner = {})
        : Error(std::move(message), std::move(inner)), typeName_(std::move(typeName)) {}
    std::string TypeName() const override { return typeName_; }

private:
    std::string typeName_;
};

// A failure as the player reads it: "mode.script(3): message". One that doesn't hold its line itself has the message of the
// // innermost error, and its line is known only if it is the last failure.
std::string DescribeFailure(const std::exception_ptr&, const std::string& path);
// Whether this exception, or one inside it, means that a budget was used up.
bool IsLimitFailure(const std::exception_ptr&);

}  // namespace game
