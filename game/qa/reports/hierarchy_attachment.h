#pragma once

#include "game/qa/reports/pending_file.h"

// What stood in the scenes when a report was made. Main thread.
namespace game::HierarchyAttachment {

ManagedPendingFile Capture(bool asked);  // see evidence in pending_file.h
engine::Bytes CaptureLean();             // only the upper part of it, in a few milliseconds

}  // namespace game::HierarchyAttachment
