#include "engine/app/program.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <utility>

namespace engine {

std::optional<ProgramResult> RunProgram(const std::vector<std::string>& words, std::stop_token ended) {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return std::nullopt;
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, ends[1], STDOUT_FILENO);

    std::vector<char*> arguments;
    for (const std::string& word : words) arguments.push_back(const_cast<char*>(word.c_str()));
    arguments.push_back(nullptr);
    pid_t program = 0;
    const int error = posix_spawnp(&program, arguments[0], &actions, nullptr, arguments.data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    close(ends[1]);

    ProgramResult result;
    if (error == 0) {
        {
            const std::stop_callback end(std::move(ended), [program] { kill(program, SIGTERM); });
            char block[4096];
            for (ssize_t size; (size = read(ends[0], block, sizeof block)) > 0;)
                result.output.append(block, std::size_t(size));
        }
        int status = 0;
        waitpid(program, &status, 0);
        result.exitCode = WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }
    close(ends[0]);
    return error == 0 ? std::optional(std::move(result)) : std::nullopt;
}

}  // namespace engine
