#pragma once

#include "engine/core/task.h"

// The server keeps a copy of each truck that the player had painted.
namespace game::Database {

// After the truck has changed. Requests that come while one runs become a single further one. Failures are logged; the next
// change, or the next restore, tries again.
void UploadLiveryAsync(int truckOID);
engine::Task<> UploadLiveryQueuedAsync(int truckOID);

// Until the server has answered all that run now. Only then is it known here which rows it gave to new trucks.
engine::Task<> LiveryUploadsAnswered();

}  // namespace game::Database
