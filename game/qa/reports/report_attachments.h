#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "game/framework/qa/snagwire_runtime.h"
#include "game/qa/reports/pending_file.h"

// Files that the game adds to a report. For workers: they are read whole.
namespace game {

struct StagedAttachments {
    std::vector<ManagedPendingFile> files;
    std::vector<AttachmentStatus> statuses;
};

// Those that one report names itself: files, folders (as archives) and patterns, 50 MB in all.
StagedAttachments StageAttachments(std::vector<SnagwireAttachment>);

// Those of the rules that hold for every report: of each the newest 8 that are not too large. `asked`: they go only if the
// service wants them.
std::vector<ManagedPendingFile> CollectGameAttachments(std::span<const SnagwireAttachmentRule>, bool asked);

// "*" and "?" stay in one folder, "**" does not; "[a-z]" and "[!a-z]" are single letters.
bool MatchesGlob(std::string_view pattern, std::string_view path);

// What may be the name of a part; from the path if the caller gave none.
std::string PartName(std::string_view wanted, std::string_view path);

}  // namespace game
