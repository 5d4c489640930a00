#include "game/scripting/ide/log_buffer.h"

#include <fmt/format.h>

#include "engine/core/date_time.h"

namespace game {

std::string TimeOfDay() {
    const engine::DateTime::Calendar now = engine::DateTime::Now().Local().Fields();
    return fmt::format("{:02}:{:02}:{:02}", now.hour, now.minute, now.second);
}

void IdeLogBuffer::Log(std::string_view level, std::string_view message) {
    const std::scoped_lock hold(lock_);
    entries_.push_back({++last_, std::string(level), std::string(message), TimeOfDay()});
    if (entries_.size() > kLines) entries_.pop_front();
}

IdeLogBuffer::Lines IdeLogBuffer::Since(int64_t sequence) const {
    const std::scoped_lock hold(lock_);
    Lines lines{{}, last_};
    for (const Entry& each : entries_)
        if (each.sequence > sequence)
            lines.entries.push_back(
                Json::Map{{"seq", each.sequence}, {"level", each.level}, {"message", each.message}, {"time", each.time}});
    return lines;
}

}  // namespace game
