#pragma once

#include "game/qa/reports/pending_file.h"

// Lists the objects of all scenes, for reports. Main thread.
namespace game::HierarchyAttachment {

constexpr int kAllLevels = 1 << 30;

// See evidence in pending_file.h. Levels: how far below the roots, 0 for them alone.
ManagedPendingFile Capture(bool asked, int levels = kAllLevels);
engine::Bytes CaptureLean();  // only the upper part of it, in a few milliseconds

}  // namespace game::HierarchyAttachment
