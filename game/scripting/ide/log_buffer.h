#pragma once

#include <deque>
#include <mutex>

#include "game/framework/io/json.h"

namespace game {

std::string TimeOfDay();  // the time of day, such as "16:20:05"

// The newest lines of the log, numbered, for an editor that asks now and then. Any thread may use it.
class IdeLogBuffer {
public:
    struct Lines {
        Json::List entries;  // {"seq", "level", "message", "time"}
        int64_t latest;      // the number of the newest line; 0 before the first
    };

    void Log(std::string_view level, std::string_view message);  // "log", "warning" or "error"
    Lines Since(int64_t sequence) const;

private:
    static constexpr std::size_t kLines = 2000;
    struct Entry {
        int64_t sequence;
        std::string level, message, time;
    };

    mutable std::mutex lock_;
    std::deque<Entry> entries_;
    int64_t last_ = 0;
};

}  // namespace game
