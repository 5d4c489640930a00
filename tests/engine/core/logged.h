#pragma once

#include <string>

#include "engine/core/log.h"

namespace engine {

// What is logged while it exists; the log itself stays quiet.
struct Logged {
    std::string messages;

    Logged() : former_(Log::SetWriter(&quiet_)) {}
    ~Logged() { Log::SetWriter(former_); }

private:
    struct Quiet : LogWriter {
        void Write(const LogEntry&) override {}
    } quiet_;
    LogWriter* former_;
    Subscription listening_ =
        Log::Listen(ListenOn::AnyThread, [this](const LogEntry& entry) { messages += entry.message + "\n"; });
};

}  // namespace engine
