#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/bytes.h"
#include "game/qa/reports/pending_file.h"

namespace game {

// What a tester reported in the last half minute. Whoever reports again so soon mostly means the same thing. Main thread.
class SnagwireRecentReports {
public:
    struct Entry {
        std::string description, issueId;
        engine::Bytes preview = {};  // a JPEG
        double at = 0;               // real seconds
    };
    static void Record(std::string_view metadata, const std::vector<ManagedPendingFile>&, std::string issueId);  // accepted
    static void Add(Entry);
    static std::vector<Entry> RecentCommentable();  // newest first
};

}  // namespace game
