#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/bytes.h"
#include "game/qa/reports/pending_file.h"

namespace game {

// Reports of the last half minute. If a tester reports again so soon, it is mostly about the same thing. Main thread.
class SnagwireRecentReports {
public:
    struct Entry {
        std::string description, issueId;
        engine::Bytes preview = {};  // a JPEG
        double at = 0;               // real seconds
    };
    // Call it when the service has accepted a report.
    static void Record(std::string_view metadata, const std::vector<ManagedPendingFile>&, std::string issueId);
    static void Add(Entry);
    static std::vector<Entry> RecentCommentable();  // newest first
};

}  // namespace game
