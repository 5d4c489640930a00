#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "game/framework/qa/snagwire_runtime.h"
#include "game/qa/reports/pending_file.h"

// Files that the game adds to a report. Call these on a worker, since files are read whole.
namespace game {

struct StagedAttachments {
    std::vector<ManagedPendingFile> files;
    std::vector<AttachmentStatus> statuses;
};

// The attachments that a single report names: files, folders (as archives) and patterns, 50 MB in all.
StagedAttachments StageAttachments(std::vector<SnagwireAttachment>);

// The attachments that rules name for every report: the newest 8 files for each rule, unless they are too large. `asked`:
// files that are only sent if the service wants them.
std::vector<ManagedPendingFile> CollectGameAttachments(std::span<const SnagwireAttachmentRule>, bool asked);

// "*" and "?" stay in one folder, "**" does not; "[a-z]" and "[!a-z]" are single letters.
bool MatchesGlob(std::string_view pattern, std::string_view path);

// What may be the name of a part; from the path if the caller gave none.
std::string PartName(std::string_view wanted, std::string_view path);

}  // namespace game
