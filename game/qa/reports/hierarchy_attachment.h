#pragma once

#include "game/qa/reports/pending_file.h"

// Lists the objects of all scenes, for reports. Main thread.
namespace game::HierarchyAttachment {

constexpr int kAllLevels = 1 << 30;

// `asked`: sent only if the service asks for it. `levels`: how far below the roots it goes; 0: only the roots.
ManagedPendingFile Capture(bool asked, int levels = kAllLevels);
engine::Bytes CaptureLean();  // only the upper part of it, in a few milliseconds

}  // namespace game::HierarchyAttachment
