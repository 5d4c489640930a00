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

// What can change on one machine while another changes the rest.
enum LookPart : int { kTruckName = 1, kPaint = 2, kCustomised = 4, kWholeLook = 7 };

int UnsentLook(const GameEntities::LiveryUnlocked&);           // what the server lacks, bits of LookPart
void NoteLookChange(GameEntities::LiveryUnlocked&, int what);  // the caller stores it

// For those who store what belongs to a truck. Nothing happens for trucks that are not painted.
void LiveryLookChanged(int truckOID, int what);   // bits of LookPart. The caller has it uploaded when the rest is stored
void LiveryStateChanged(int truckOID, int what);  // its parts or its damage: bits of TruckStatePart

void UploadUnsentLiveries();

// Until the server has answered all that run now, and those that follow them. Only then is it known here which rows it gave to
// new trucks.
engine::Task<> LiveryUploadsAnswered();

}  // namespace game::Database
