#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/core/task.h"
#include "game/qa/reports/pending_file.h"

namespace game {

using ReportFiles = std::shared_ptr<const std::vector<ManagedPendingFile>>;

enum class UploadEnd { Arrived, TryLater, Refused };

// Gives a report to the service, in two steps: what it is, and then the evidence that the service asks for. Main thread.
engine::Task<UploadEnd> UploadReport(std::string metadata, ReportFiles);

}  // namespace game
