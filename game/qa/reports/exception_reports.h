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

    void Tick();  // call it each frame: sends reports one after the other if they came too fast

private:
    struct DeferredReport {
        SnagwireReport report;
        int64_t occurredAt;  // Unix milliseconds
    };

    void OnLogMessage(const engine::LogEntry&);

    std::mutex mutex_;  // protects everything below except the last member
    ReportGate gate_;
    std::deque<DeferredReport> deferred_;
    int overflow_ = 0;
    engine::Subscription listening_;
};

Json::Map DataOf(const std::exception_ptr&);  // the data of an Error and of those inside it

}  // namespace game
