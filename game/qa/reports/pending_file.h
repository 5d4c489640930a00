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
    std::function<engine::Task<engine::Bytes>()> make = {};  // instead, for what is asked for at once or never
};

// A file that was left out of a report, and why.
struct AttachmentStatus {
    std::string name, reason;
};

// The end of a log, without the player's name; no bytes: there is none. `asked`: goes only if the service asks for it.
ManagedPendingFile LogFile(const engine::Path&, bool asked);

std::string MimeOf(std::string_view fileName);

// Adds it to a form. Where that pays it goes packed, and its name ends in ".qzgz". For workers.
void AddFilePart(engine::Form&, const ManagedPendingFile&);

}  // namespace game
