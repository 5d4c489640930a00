#pragma once

#include <optional>
#include <string>

#include "engine/core/path.h"
#include "engine/core/task.h"

namespace game {

// A crash cannot send anything. It leaves where it was and its log in a folder, beside what the game had told until then, and
// the next start makes a report of them.
class SnagwireCrashFile {
public:
    SnagwireCrashFile();  // from now on deadly signals leave their stack
    ~SnagwireCrashFile();
    SnagwireCrashFile(const SnagwireCrashFile&) = delete;

    void Tick();  // each frame

private:
    const engine::Path folder_;
    engine::Task<> sendingLast_;
    uint64_t told_ = 0;
    double next_ = 0;
};

std::string ReadableStack(std::string_view lines, bool sameProgram);  // of what backtrace_symbols_fd wrote

}  // namespace game
