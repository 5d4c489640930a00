#include "game/qa/reports/recent_reports.h"

#include <algorithm>

#include "engine/core/time.h"
#include "game/framework/io/json.h"
#include "game/framework/qa/tester_role.h"

using namespace engine;

namespace game {

constexpr double kRecent = 30;  // seconds
constexpr std::size_t kMost = 5;

static std::vector<SnagwireRecentReports::Entry> entries;  // oldest first

static void Prune() {
    std::erase_if(entries, [](const auto& entry) { return Time::Real() - entry.at > kRecent; });
    if (entries.size() > kMost) entries.erase(entries.begin(), entries.end() - kMost);
}

void SnagwireRecentReports::Record(std::string_view metadata, const std::vector<ManagedPendingFile>& files,
                                   std::string issueId) {
    if (!RoleState::IsInternal() || issueId.empty()) return;
    const Json::Map report = Json::ParseObject(metadata);
    if (report.GetString("type") != "bug") return;
    const auto picture = std::ranges::find(files, "screenshot", &ManagedPendingFile::field);
    const std::string description = report.GetString("description");
    Add({description.empty() ? report.GetString("title") : description, std::move(issueId),
         picture == files.end() ? Bytes() : picture->bytes, Time::Real()});
}

void SnagwireRecentReports::Add(Entry entry) {
    entries.push_back(std::move(entry));
    Prune();
}

std::vector<SnagwireRecentReports::Entry> SnagwireRecentReports::RecentCommentable() {
    Prune();
    return {entries.rbegin(), entries.rend()};
}

}  // namespace game
