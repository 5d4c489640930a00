#include "game/data/livery/livery_upload.h"

#include <fmt/format.h>

#include <map>
#include <set>
#include <vector>

#include "engine/core/log.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/framework/util/base64.h"
#include "game/online/backend/account.h"
#include "game/online/backend/cloud_functions.h"

using namespace engine;

namespace game::Database {
namespace {

std::map<int, Promise<>> liveryUploadsInFlight;  // by truck
std::set<int> liveryUploadsRequeued;

// For as long as an upload runs, however it ends.
class InFlight {
public:
    explicit InFlight(int truck) : truck_(truck) { liveryUploadsInFlight.try_emplace(truck); }
    InFlight(const InFlight&) = delete;
    ~InFlight() { liveryUploadsInFlight.extract(truck_).mapped().TrySet(); }

private:
    int truck_;
};

// The server has the truck in this row now, and with `hasReward` also how it was customised.
void Link(LiveryUnlocked livery, const std::string& row, bool hasReward) {
    const bool isNew = !row.empty() && row != livery.userLiveryTruckId;
    if (isNew) {
        for (const LiveryUnlocked& other : LiveriesUnlocked()) {
            if (other.truck == livery.truck || other.userLiveryTruckId != row) continue;
            Log::Warning(fmt::format("[Database] Row {} for truck {} is that of truck {}", row, livery.truck, other.truck));
            return UploadLiveryAsync(other.truck);  // so that the row gets its own truck back
        }
        livery.userLiveryTruckId = row;
    }
    if (hasReward) livery.rewardSyncedAt = DateTime::Now();
    if (!isNew && !hasReward) return;
    StoreObject(livery);
    Save();
}

Task<> UploadLiveryCoreAsync(int truckOID) {
    const auto livery = GetLiveryUnlockedRecord(truckOID);
    if (!ParseAccountAPI::User() || !livery) co_return;
    Parse::Map parameters{
        {"userLiveryTruckId", livery->userLiveryTruckId},
        {"templateOID", livery->templateOID},
        {"zoZizizaEventId", livery->eventObjectId},
        {"truckName", livery->truckName},
    };
    const auto reward = GetTruckReward(truckOID);
    const bool hasReward = reward && !reward->data.empty();
    if (hasReward) parameters.Set("rewardBlobBase64", ToBase64(reward->data));

    const auto answer = co_await ParseUtil::CallWithin<Parse::Map>(60, "UploadUserLiveryTruck_v2", std::move(parameters));
    if (!answer.Success()) {
        Log::Warning(
            fmt::format("[Database] The upload of painted truck {} failed: {}", truckOID, ParseUtil::WhyFailed(answer)));
        co_return;
    }
    if (const auto current = GetLiveryUnlockedRecord(truckOID)) Link(*current, answer.Value()["objectId"].Text(), hasReward);
}

}  // namespace

Task<> UploadLiveryQueuedAsync(int truckOID) {
    if (const auto running = liveryUploadsInFlight.find(truckOID); running != liveryUploadsInFlight.end()) {
        liveryUploadsRequeued.insert(truckOID);
        const Promise<> ended = running->second;
        co_await ended;
        co_return;
    }
    {
        const InFlight upload(truckOID);
        co_await UploadLiveryCoreAsync(truckOID);
    }
    if (liveryUploadsRequeued.erase(truckOID)) co_await UploadLiveryQueuedAsync(truckOID);
}

Task<> LiveryUploadsAnswered() {
    std::vector<Promise<>> running;
    for (const auto& [truck, ended] : liveryUploadsInFlight) running.push_back(ended);
    for (const Promise<>& ended : running) co_await ended;
}

void UploadLiveryAsync(int truckOID) { UploadLiveryQueuedAsync(truckOID).Forget(); }

}  // namespace game::Database
