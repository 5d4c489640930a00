#pragma once

#include <string>

#include "engine/core/log.h"

namespace engine {

// Collects all log messages while it exists, instead of printing them.
struct Logged {
    std::string messages;

    explicit Logged(bool infos = true) : infos_(infos), former_(Log::SetWriter(&quiet_)) {}
    ~Logged() { Log::SetWriter(former_); }

private:
    struct Quiet : LogWriter {
        void Write(const LogEntry&) override {}
    } quiet_;
    bool infos_;
    LogWriter* former_;
    Subscription listening_ = Log::Listen(ListenOn::AnyThread, [this](const LogEntry& entry) {
        if (infos_ || entry.kind != LogKind::Info) messages += entry.message + "\n";
    });
};

}  // namespace engine
