#pragma once

#include <functional>
#include <vector>

#include "engine/core/task.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/qa/reports/pending_file.h"

// Brings reports to the service. Those that cannot get there wait on disk, also for the next start: see upload_queue.h.
namespace game::SnagwireManagedReporter {

void Submit(SnagwireReport);  // any thread

// A report whose evidence lies ready: of a run that crashed. `kept` is called once it can no longer get lost.
engine::Task<> Send(SnagwireReport, Json::Map notes, std::vector<ManagedPendingFile>, std::vector<AttachmentStatus> = {},
                    std::function<void()> kept = {});

}  // namespace game::SnagwireManagedReporter
