#include "game/qa/reports/data_usage.h"

#include <strings.h>

#include <filesystem>
#include <string>

#include "engine/app/application.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"

using namespace engine;

namespace game {
namespace {

DataUsage last;
double measuredAt = -1;  // when the last measurement began
bool isBusy = false;

int64_t BytesOf(const std::filesystem::directory_entry& entry) {
    if (entry.is_symlink()) return 0;
    if (!entry.is_directory()) return int64_t(entry.file_size());
    int64_t bytes = 0;
    for (const auto& below : std::filesystem::directory_iterator(entry)) bytes += BytesOf(below);
    return bytes;
}

bool IsOfTesters(const std::string& name) {
    return strncasecmp(name.c_str(), "snagwire", 8) == 0 || strncasecmp(name.c_str(), "qz_", 3) == 0;
}

// Files may be deleted while this runs. Then their folder counts with what was seen before.
DataUsage Measure(const Path& data, const Path& cache) {
    int64_t all = 0, testers = 0;
    std::string unreadable;
    for (const Path& root : {data, cache}) {
        std::error_code none;
        for (const auto& entry : std::filesystem::directory_iterator(root, none)) try {
                const int64_t bytes = BytesOf(entry);
                all += bytes;
                if (IsOfTesters(entry.path().filename().string())) testers += bytes;
            } catch (const std::filesystem::filesystem_error& failure) {
                unreadable = failure.what();
            }
    }
    if (!unreadable.empty())
        Log::Warning("[Snagwire.SnagwireManagedReporter] app data usage skipped unreadable folder(s), last: " + unreadable);
    return {int(all >> 20), int(testers >> 20)};
}

Task<> Refresh() {
    isBusy = true;
    measuredAt = Time::Real();
    const AppInfo& app = Application::Info();
    last = co_await Workers::Run([data = app.persistent, cache = app.cache] { return Measure(data, cache); });
    isBusy = false;
}

}  // namespace

DataUsage DataUsage::Now() {
    constexpr double kFresh = 300;  // seconds
    if (!isBusy && (measuredAt < 0 || Time::Real() - measuredAt >= kFresh)) Refresh().Forget();
    return last;
}

}  // namespace game
