#pragma once

#include <cstdint>
#include <deque>
#include <mutex>
#include <string>

#include "engine/core/log.h"
#include "game/framework/io/json.h"

namespace game {

// The last lines of the log, up to 4 MiB, for whoever asks for what is new. Any thread.
class ConsoleService {
public:
    ConsoleService();

    Json GetLogs(int sinceId) const;

private:
    struct Line {
        int id;
        double time;  // Unix seconds
        engine::LogKind kind;
        std::string message, stack;
    };

    mutable std::mutex mutex_;
    std::deque<Line> lines_;
    std::size_t bytes_ = 0;
    int nextId_ = 1;
    engine::Subscription listening_;
};

}  // namespace game
