#include "game/scripting/embedding/exceptions.h"

#include <fmt/format.h>

#include "game/scripting/embedding/failure_line.h"
#include "game/scripting/vm/errors.h"

namespace game {
namespace {

std::string Summary(const std::vector<ScriptDiagnostic>& diagnostics) {
    if (diagnostics.empty()) return "Script compilation failed.";
    return fmt::format("Script compilation failed with {} diagnostic(s). First: {}", diagnostics.size(),
                       diagnostics.front().ToString());
}

struct Opened {
    std::string message = "Unknown error";
    std::exception_ptr inner;
    int line = 0;
    bool isLimit = false;
};

Opened Open(const std::exception_ptr& failure) {
    Opened opened;
    try {
        std::rethrow_exception(failure);
    } catch (const std::exception& error) {
        opened.message = error.what();
        if (auto* ours = dynamic_cast<const engine::Error*>(&error); ours && !ours->Inner().empty())
            opened.inner = ours->Inner().front();
        if (auto* script = dynamic_cast<const ScriptRuntimeException*>(&error)) {
            opened.isLimit = script->isLimit;
            if (script->location) opened.line = script->location->line;
        }
    } catch (...) {
    }
    return opened;
}

}  // namespace

ScriptCompileException::ScriptCompileException(std::vector<ScriptDiagnostic> diagnostics)
    : Error(Summary(diagnostics)), diagnostics(std::move(diagnostics)) {}

ScriptRuntimeException ScriptRuntimeException::Limit(std::string message) {
    ScriptRuntimeException failure(std::move(message));
    failure.isLimit = true;
    return failure;
}

std::string DescribeFailure(const std::exception_ptr& failure, const std::string& path) {
    Opened opened = Open(failure);
    if (opened.line > 0) return fmt::format("{}({}): {}", path, opened.line, opened.message);
    const int line = scripting::LineOf(failure);
    while (opened.inner) opened = Open(opened.inner);
    return (line > 0 ? fmt::format("{}({}): ", path, line) : path + ": ") + opened.message;
}

int LineOfFailure(const std::exception_ptr& failure) { return scripting::LineOf(failure); }

bool IsLimitFailure(const std::exception_ptr& failure) {
    Opened opened = Open(failure);
    while (!opened.isLimit && opened.inner) opened = Open(opened.inner);
    return opened.isLimit;
}

}  // namespace game
