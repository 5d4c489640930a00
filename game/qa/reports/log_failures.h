#pragma once

#include <mutex>
#include <set>
#include <string>

#include "engine/core/log.h"

namespace game {

// Shaders that fail, graphics cards that hang and memory that runs out throw nothing: they only leave a line in the log. The
// // first of each kind becomes a report, for each shader that it names.
class SnagwireLogWatch {
public:
    SnagwireLogWatch();

private:
    void OnLog(const engine::LogEntry&);

    std::mutex mutex_;
    std::set<std::string> seen_;
    engine::Subscription listening_;
};

std::string ClassOfFailure(std::string_view line);  // "device_lost"; "" for an ordinary line

}  // namespace game
