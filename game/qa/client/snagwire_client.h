#pragma once

#include <optional>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "game/qa/reports/auto_tags.h"
#include "game/qa/reports/canvas_watch.h"
#include "game/qa/reports/crash_file.h"
#include "game/qa/reports/exception_reports.h"
#include "game/qa/reports/log_failures.h"

namespace game {

// All that runs for testers. There is one while the game has the address of their service, and none otherwise.
class SnagwireClient {
public:
    SnagwireClient();
    ~SnagwireClient();

    static SnagwireClient* Instance();  // nullptr: reports go nowhere

private:
    void OnUpdateTick();

    SnagwireCrashFile crashes_;
    SnagwireCrashHandler exceptions_;
    SnagwireLogWatch log_;
    SnagwireAutoTags tags_;
    std::optional<SnagwireCanvasWatch> screens_;  // only set for testers
    engine::Task<> queue_, chat_, config_;
    engine::Task<> filming_;  // films the screen, for testers only
    engine::Subscription tick_, lowMemory_;
};

}  // namespace game
