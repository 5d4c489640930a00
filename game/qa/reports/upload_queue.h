#pragma once

#include <string>

#include "engine/core/path.h"
#include "engine/core/task.h"
#include "game/qa/reports/report_upload.h"

// Reports that could not get to the service wait here, on disk, for up to two days and ten tries.
namespace game::SnagwireManagedUploadQueue {

engine::Task<> Run();  // for as long as somebody holds the task: tries all that wait, every minute
engine::Task<> Enqueue(std::string metadata, ReportFiles);
engine::Path QueueDir();

}  // namespace game::SnagwireManagedUploadQueue
