#pragma once

#include <functional>
#include <string>

#include "engine/core/path.h"
#include "engine/core/task.h"
#include "game/qa/reports/report_upload.h"

// Reports that could not get to the service wait here, on disk, for up to two days and ten tries. What a person typed is
// tried // for all of the two days. Main thread.
namespace game::SnagwireManagedUploadQueue {

engine::Task<> Run();  // runs until the task is dropped: each minute, it tries to send everything that waits
// Sends a report at once. It is stored here as well, since the game may end meanwhile; `kept` is called once it is stored.
engine::Task<> Send(std::string metadata, ReportFiles, std::function<void()> kept = {});
engine::Task<engine::Path> Enqueue(std::string metadata, ReportFiles);
engine::Path QueueDir();

inline std::function<void(std::string text)> giveBack;  // what a person typed, and the service will not take

}  // namespace game::SnagwireManagedUploadQueue
