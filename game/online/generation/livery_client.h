#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "game/framework/cache/file_cache.h"
#include "game/framework/core/response.h"
#include "game/online/generation/records.h"

// Has the backend paint trucks. See driving/livery for what becomes of the pictures.
namespace game {

struct LiveryOrder {
    std::string userPrompt = {}, promptType = "design", truckName = {};
    std::string truckModelName = {}, zoZizizaId = {};  // both describe the truck's body, and come from its ZOZizizaData
    std::string maskId = {}, placementKey = {};
    std::vector<std::string> disabledToggles = {};
    int truckOID = 0;
    std::optional<float> temperatureOverride = {};
    engine::Bytes referenceImage = {};    // a JPEG
    bool referenceIsUvComposite = false;  // whether the reference is laid out like the truck's texture
};

struct LiveryEdit {
    std::string liveryFileUrl = {};  // the picture that is to be changed
    std::string zoZizizaId = {}, sourceEventId = {};
    std::vector<engine::Parse::Map> actions = {};  // at least one action
    std::string truckName = {}, maskId = {};
    std::vector<std::string> disabledToggles = {};
    std::optional<float> temperatureOverride = {};
    engine::Bytes referenceImage = {};
    bool referenceIsUvComposite = false;
    std::optional<bool> disableBlending = {};
    std::optional<float> blendSigma = {};
};

namespace ZOZizizaClient {

using engine::Cancel;
using engine::Task;
using LiveryResponse = Response<std::shared_ptr<ZOZizizaEvent>>;

inline std::optional<int> LastEstimatedSeconds;          // how long the last picture was expected to take
inline constinit engine::Event<int> OnEstimateReceived;  // raised before the wait begins

// The task ends when the picture lies in the file cache. It never throws. A failure's text may begin with a code:
// "[TIMEOUT] ", "[OFFLINE] ", "[GENERATION_FAILED] " or one of the backend's own. The cancellation ends only the wait.
Task<LiveryResponse> CreateLivery(LiveryOrder, Cancel = {});
Task<LiveryResponse> EditLivery(LiveryEdit, Cancel = {});

Task<LiveryResponse> GetEvent(std::string eventObjectId, Cancel = {});
// Whether it is another player's, whose name and icon are not ours to change
Task<bool> IsOfAnother(std::string eventObjectId);
Task<> RenameLivery(std::string eventId, std::string truckName);            // a failure only stands in the log
Task<Response<>> ArchiveLivery(std::string eventId, bool archived = true);  // false: brings it back

// Where a picture made here is kept: for good if one of the player's trucks wears it.
CacheTier TierFor(std::string_view eventObjectId);
inline bool (*isOwned)(std::string_view eventObjectId) = nullptr;  // set by the code that keeps the player's trucks

// Uploads a file, and tries again where that fails. Nothing: every attempt failed.
Task<std::optional<engine::Parse::File>> SaveFileResilientAsync(std::string name, engine::Bytes content, std::string type,
                                                                int attempts = 3, int perAttemptTimeoutSeconds = 20);

}  // namespace ZOZizizaClient
}  // namespace game
