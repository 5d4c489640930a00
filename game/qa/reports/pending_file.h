#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/core/bytes.h"
#include "engine/core/path.h"
#include "engine/core/task.h"
#include "engine/net/web.h"

namespace game {

// A file that will be sent with a report.
struct ManagedPendingFile {
    std::string field, filename, contentType;
    std::string evidence = {};  // goes only if the service asks for this; empty: always
    engine::Bytes bytes = {};
    // Makes the bytes only when the service asks for them. Such a file isn't stored for later tries.
    std::function<engine::Task<engine::Bytes>()> make = {};
};

// A file that was left out of a report, and why.
struct AttachmentStatus {
    std::string name, reason;
};

// The end of a log, without the player's name; no bytes: there is none. `asked`: goes only if the service asks for it.
ManagedPendingFile LogFile(const engine::Path&, bool asked);

std::string MimeOf(std::string_view fileName);

// Adds the file to a form. If packing makes it much smaller, it is packed, and its name ends in ".qzgz". Call it on a
// worker.
void AddFilePart(engine::Form&, const ManagedPendingFile&);

}  // namespace game
