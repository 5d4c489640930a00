#pragma once

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace engine {

struct ProgramResult {
    int exitCode = 0;
    std::string output;
};

// Runs another program with exactly these arguments, without a shell, until it ends. Nothing: there is no such program.
// Blocks, so call it on a worker. `ended` stops the program early; the result is then -1.
std::optional<ProgramResult> RunProgram(const std::vector<std::string>& nameAndArguments, std::stop_token ended = {});

}  // namespace engine
