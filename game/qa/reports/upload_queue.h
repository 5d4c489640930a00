#pragma once

#include <string>

#include "engine/core/path.h"
#include "engine/core/task.h"
#include "game/qa/reports/report_upload.h"

// Reports that could not get to the service wait here, on disk, for up to two days and ten tries. Main thread.
namespace game::SnagwireManagedUploadQueue {

engine::Task<> Run();  // for as long as somebody holds the task: tries all that wait, every minute
engine::Task<> Send(std::string metadata, ReportFiles);  // at once. It waits here too, as the game may end meanwhile
engine::Task<engine::Path> Enqueue(std::string metadata, ReportFiles);
engine::Path QueueDir();

}  // namespace game::SnagwireManagedUploadQueue
