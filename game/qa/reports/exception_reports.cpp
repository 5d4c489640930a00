#include "game/qa/reports/exception_reports.h"

#include "engine/core/date_time.h"
#include "engine/core/error.h"
#include "engine/core/time.h"
#include "game/qa/reports/short_text.h"

using namespace engine;

namespace game {
namespace {

constexpr std::size_t kLongestTitle = 1000, kLongestReason = 500, kMostDeferred = 64;
constexpr int kLevels = 5;  // how many failures inside each other a report tells

double Now() { return DateTime::Now().UnixSeconds(); }  // not Time::Real, which only the main thread may read

void AddData(Json::Map& all, const std::string& prefix, Error& error) {
    for (const auto& [key, value] : error.Data()) all.Set(prefix + ".data." + key, value);
}

void AddInner(Json::Map& all, const Error& error, int level) {
    if (level == kLevels || error.Inner().empty()) return;
    const std::string prefix = "exception.inner" + (level ? "." + std::to_string(level) : "");
    try {
        std::rethrow_exception(error.Inner().front());
    } catch (Error& inner) {
        all.Set(prefix + ".type", inner.TypeName()).Set(prefix + ".message", FirstLetters(inner.what(), kLongestReason));
        AddData(all, prefix, inner);
        AddInner(all, inner, level + 1);
    } catch (const std::exception& inner) {
        all.Set(prefix + ".type", TypeNameOf(inner)).Set(prefix + ".message", FirstLetters(inner.what(), kLongestReason));
    } catch (...) {
    }
}

}  // namespace

Json::Map DataOf(const std::exception_ptr& failure) {
    Json::Map all;
    if (!failure) return all;
    try {
        std::rethrow_exception(failure);
    } catch (Error& error) {
        AddData(all, "exception", error);
        AddInner(all, error, 0);
    } catch (...) {
    }
    return all;
}

SnagwireCrashHandler::SnagwireCrashHandler()
    : listening_(Log::Listen(ListenOn::AnyThread, [this](const LogEntry& entry) { OnLogMessage(entry); })) {}

void SnagwireCrashHandler::OnLogMessage(const LogEntry& entry) {
    if (entry.kind != LogKind::Exception) return;
    SnagwireReport report{"exception", FirstLetters(entry.message, kLongestTitle), entry.stack.Text(),
                          DataOf(entry.exception)};
    {
        const std::lock_guard lock(mutex_);
        const ReportGate::Passed passed = gate_.Judge(report.title, Now());
        if (passed.verdict == ReportGate::Verdict::Drop) return;
        if (passed.repeats) report.extra.Set("suppressedRepeats", passed.repeats);
        if (passed.verdict == ReportGate::Verdict::Defer) {
            if (deferred_.size() < kMostDeferred) deferred_.push_back({std::move(report), int64_t(Now() * 1000)});
            else overflow_++;
            return;
        }
    }
    report.about = entry.about;  // kept now, since reports are sent later, when the state has changed
    SnagwireRuntime::ReportBug(std::move(report));
}

void SnagwireCrashHandler::Tick() {
    SnagwireReport report;
    {
        const std::lock_guard lock(mutex_);
        if (deferred_.empty() || !gate_.MaySend(Now())) return;
        gate_.Sent(Now());
        report = std::move(deferred_.front().report);
        report.extra.Set("deferred", true).Set("occurredAtMs", deferred_.front().occurredAt);
        if (const int lost = std::exchange(overflow_, 0)) report.extra.Set("deferredOverflow", lost);
        deferred_.pop_front();
    }
    SnagwireRuntime::ReportBug(std::move(report));
}

}  // namespace game
