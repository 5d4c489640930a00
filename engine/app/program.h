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

// Runs another program to its end, with these arguments as they are: no shell reads them. Nothing: there is no such program.
// Blocks, so call it on a worker. `ended` ends it early, with -1.
std::optional<ProgramResult> RunProgram(const std::vector<std::string>& nameAndArguments, std::stop_token ended = {});

}  // namespace engine
