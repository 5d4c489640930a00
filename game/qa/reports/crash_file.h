#pragma once

#include <optional>
#include <string>

#include "engine/core/event.h"
#include "engine/core/path.h"
#include "engine/core/task.h"

#include "game/qa/reports/crash_retain.h"

namespace game {

// A crash cannot send anything. It leaves where it was and its log in a folder, beside what the game had told until then, what
// stood in the scenes and what a tester saw last, and the next start makes a report of them.
class SnagwireCrashFile {
public:
    SnagwireCrashFile();  // from now on deadly signals leave their stack
    ~SnagwireCrashFile();
    SnagwireCrashFile(const SnagwireCrashFile&) = delete;

    void Tick();  // each frame

    static engine::Path FilmFile();  // a film that lies here outlives a crash

private:
    const engine::Path folder_;
    std::optional<SnagwireCrashRetain> picture_;  // only set for testers
    engine::Subscription scene_;
    engine::Task<> keepingScenes_;
    engine::Task<> sendingLast_;
    uint64_t told_ = 0;
    double next_ = 0;
};

std::string ReadableStack(std::string_view lines, bool sameProgram);  // makes the output of backtrace_symbols_fd readable

}  // namespace game
