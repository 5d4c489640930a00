#include <algorithm>

#include "game/scripting/host/session.h"

namespace game {

// The comparisons are written so that NaN counts as the least.
void ModSession::After(float seconds, const std::string& method) { Schedule(seconds > 0 ? seconds : 0, 0, method); }

void ModSession::Every(float seconds, const std::string& method) {
    if (!(seconds >= options.minEverySeconds)) {
        seconds = options.minEverySeconds;
        if (options.timers) ReportLimit("every-interval", "Match.Every: the interval is at least {0} seconds", {seconds});
    }
    Schedule(seconds, seconds, method);
}

void ModSession::Schedule(float delay, float interval, const std::string& method) {
    if (ended_ || !options.timers || method.empty()) return;
    if (!current_) return ReportLimit("timer-caller", "Match.After and Match.Every work only in game mode and mod scripts");
    if (!current_->behaviour.Has(method, 0))
        return ReportLimit("timer-method", "Match.After and Match.Every: the script has no method {0}()",
                           {engine::Value(method.substr(0, 40))});
    if (std::ranges::count(timers_, current_, &Timer::script) >= options.maxTimersPerScript)
        return ReportLimit("timer-count",
                           "at most {0} Match.After / Match.Every calls can wait at once (Match.Cancel old ones)",
                           {options.maxTimersPerScript});
    timers_.push_back({clock_.Time() + delay, method, interval, current_});
}

void ModSession::Cancel(std::string_view method) {
    std::erase_if(timers_, [&](const Timer& timer) { return timer.script == current_ && timer.method == method; });
}

void ModSession::RunTimers() {
    const double now = clock_.Time();
    std::vector<Timer> due;
    for (Timer& timer : timers_)
        if (now >= timer.due) {
            due.push_back(timer);
            timer.due = now + timer.interval;
        }
    std::erase_if(timers_, [&](const Timer& timer) { return timer.interval == 0 && now >= timer.due; });
    std::ranges::sort(due, {}, &Timer::due);
    for (const Timer& timer : due) Dispatch(timer.script, timer.method, {}, true);
}

bool ModSession::IsWithin(Rate& rate, int mostPerSecond) const {
    if (const double now = clock_.Time(); now - rate.windowStart >= 1) rate = {now};
    return rate.count < mostPerSecond && ++rate.count;
}

bool ModSession::AllowRepair() {
    if (IsWithin(repairs_, options.maxRepairsPerSecond)) return true;
    ReportLimit("repair-rate", "Trucks.Repair: at most {0} repairs a second", {options.maxRepairsPerSecond});
    return false;
}

bool ModSession::AllowSpawn() {
    if (IsWithin(spawns_, options.maxSpawnsPerSecond)) return true;
    ReportLimit("spawn-rate", "World.Spawn: at most {0} copies a second", {options.maxSpawnsPerSecond});
    return false;
}

bool ModSession::AllowLogLine() {
    if (IsWithin(logLines_, options.maxLogLinesPerSecond)) return true;
    ReportLimit("log-rate", "World.Log: at most {0} lines a second", {options.maxLogLinesPerSecond});
    return false;
}

bool ModSession::AllowBanner(int screen) {
    const double now = clock_.Time();
    double& next = nextBannerTimes_.try_emplace(screen, now).first->second;
    if (now >= next) return next = now + options.bannerMinSeconds, true;
    ReportLimit("banner-rate", "Hud.Banner: at most one banner every {0} seconds per screen", {options.bannerMinSeconds});
    return false;
}

void WriteToLog(std::string_view prefix, const engine::Value& message,
                void (*write)(std::string_view, const engine::Object*)) {
    constexpr std::size_t kLongest = 1000;
    if (const auto session = ModSession::Active(); session && !session->AllowLogLine()) return;
    const std::string text = message.IsNone() ? "" : message.Text();
    write(std::string(prefix) + text.substr(0, kLongest) + (text.size() > kLongest ? "..." : ""), nullptr);
}

}  // namespace game
