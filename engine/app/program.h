#pragma once

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "engine/core/task.h"

namespace engine {

struct ProgramResult {
    int exitCode = 0;
    std::string output;
};

// Runs another program with exactly these arguments, without a shell, until it ends. Nothing: there is no such program.
// Blocks, so call it on a worker. `ended` stops the program early; the result is then -1.
std::optional<ProgramResult> RunProgram(const std::vector<std::string>& nameAndArguments, std::stop_token ended = {});

// Starts another program, without a shell, that may go on when this one has ended. Gives its exit code if it ends before.
// Nothing: there is no such program.
Task<std::optional<int>> StartProgram(std::vector<std::string> nameAndArguments);

}  // namespace engine
