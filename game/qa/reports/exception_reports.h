#pragma once

#include <deque>
#include <mutex>

#include "engine/core/log.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/qa/reports/report_gate.h"

namespace game {

// Makes a report of each exception that the game logs, on whatever thread.
class SnagwireCrashHandler {
public:
    SnagwireCrashHandler();

    void Tick();  // each frame: what came too fast goes one after the other

private:
    struct DeferredReport {
        SnagwireReport report;
        int64_t occurredAt;  // Unix milliseconds
    };

    void OnLogMessage(const engine::LogEntry&);

    std::mutex mutex_;  // of all below, but the last
    ReportGate gate_;
    std::deque<DeferredReport> deferred_;
    int overflow_ = 0;
    engine::Subscription listening_;
};

Json::Map DataOf(const std::exception_ptr&);  // what an Error carries, and those inside it

}  // namespace game
