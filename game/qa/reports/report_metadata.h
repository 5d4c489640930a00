#pragma once

#include <span>
#include <string>
#include <string_view>

#include "game/framework/qa/snagwire_runtime.h"
#include "game/qa/reports/pending_file.h"

namespace game {

// "crash", "exception" and their like: the service first gets the bare facts, and asks for what it wants besides.
bool IsErrorType(std::string_view type);
// "bug", "error" and their like: the report is sent at once with all its files.
bool GoesAtOnce(std::string_view type);

// Everything that the service is told about a report, as one object. `notes` come from SnagwireRuntime: from the previous
// run, if that one crashed. Main thread.
Json::Map BuildMetadata(const SnagwireReport&, const Json::Map& notes, std::span<const ManagedPendingFile>,
                        std::span<const AttachmentStatus>);

}  // namespace game
