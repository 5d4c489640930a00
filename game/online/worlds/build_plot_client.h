#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/bytes.h"
#include "engine/core/cancel.h"
#include "engine/core/date_time.h"
#include "engine/core/task.h"
#include "engine/net/parse/data.h"
#include "game/framework/core/response.h"
#include "game/online/worlds/build_additions.h"

// The plots of a world, and the states to which it can go back. Nothing is shown or tried again here.
namespace game {

struct BuildPlotState {
    std::string plotId, assignedUserObjectId, assignedUsername, stateUrl;
    int revision = 0;
    BuildAdditions additions;
};

struct BuildCheckpointInfo {
    std::string checkpointId, label, kind;
    int frameRevision = 0, plotCount = 0;
    engine::DateTime savedAt;
};

// The files of an earlier state.
struct BuildCheckpoint {
    std::string stateUrl;
    BuildAdditions additions;
    std::vector<BuildPlotState> plots = {};
};

enum class BuildPlotSaveStatus { Saved, Stale, OverLimit, NotDefined, Forbidden, Failed };

namespace BuildPlotClient {

using engine::Cancel;
using engine::Task;

struct Saved {
    BuildPlotSaveStatus status = BuildPlotSaveStatus::Failed;
    int revision = 0;                   // the plot's present revision on the backend
    std::exception_ptr exception = {};  // why it has failed
};

// Leave out any of the last three to keep it as it is. An empty user takes the plot away from its owner.
Task<Response<>> DefineAsync(std::string worldId, std::string plotId, engine::Parse::Map bounds = {},
                             std::optional<std::string> assignedUserObjectId = {}, int maxObjects = 0, Cancel = {});
Task<Saved> SaveAsync(std::string worldId, std::string plotId, engine::Bytes, int revision, int objectCount, Cancel = {});
// The same for what has changed since, in a file of its own. `objectCount` is still for the whole plot
Task<Saved> AddAsync(std::string worldId, std::string plotId, engine::Bytes, int revision, int objectCount, Cancel = {});
Task<Response<>> DeleteAsync(std::string worldId, std::string plotId, Cancel = {});
Task<Response<>> RecoverAsync(std::string worldId, std::string plotId, Cancel = {});
Task<Response<std::vector<BuildPlotState>>> LoadAsync(std::string worldId, Cancel = {});

Task<Response<std::vector<BuildCheckpointInfo>>> WorldHistoryAsync(std::string worldId, Cancel = {});  // newest first
// What stands now becomes a checkpoint, too. Older servers don't have this
Task<Response<BuildCheckpoint>> LoadCheckpointAsync(std::string worldId, std::string checkpointId, Cancel = {});
// Puts back the files of everything but the plots. Everybody has to leave
Task<Response<>> WorldRestoreFrameAsync(std::string worldId, std::string checkpointId, Cancel = {});

}  // namespace BuildPlotClient
}  // namespace game
