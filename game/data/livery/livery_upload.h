#pragma once

#include "engine/core/task.h"
#include "game/data/records/unlocks.h"

// The server keeps a copy of each truck that the player had painted. What has changed here is noted with the truck until the
// server has it, however long that takes.
namespace game::Database {

// After the truck has changed. Requests that come while one runs become a single further one. Failures are logged; the next
// change, or the next time that the account's trucks are compared, tries again.
void UploadLiveryAsync(int truckOID);
engine::Task<> UploadLiveryQueuedAsync(int truckOID);

// Parts of a truck's look that can change separately, even on different machines at the same time.
enum LookPart : int { kTruckName = 1, kPaint = 2, kCustomised = 4, kWholeLook = 7 };

int UnsentLook(const GameEntities::LiveryUnlocked&);           // what the server lacks, bits of LookPart
void NoteLookChange(GameEntities::LiveryUnlocked&, int what);  // the caller must store the record

// Call these after storing changes to a truck. They ignore trucks that aren't painted.
void LiveryLookChanged(int truckOID, int what);  // bits of LookPart. The caller has it uploaded when the rest is stored
// Call it when the truck's parts or damage have changed. `what`: bits of TruckStatePart
void LiveryStateChanged(int truckOID, int what);

void UploadUnsentLiveries();

// Waits until the server has answered all uploads, and those that follow from them. Only then does this machine know the ids
// that the server gave to new trucks.
engine::Task<> LiveryUploadsAnswered();

}  // namespace game::Database
