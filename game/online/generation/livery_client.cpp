#include "game/online/generation/livery_client.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/net/base64.h"
#include "engine/net/parse/file.h"
#include "engine/net/parse/query.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/util/random_id.h"
#include "game/online/backend/account.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/generation/result_wait.h"

using namespace engine;

namespace game::ZOZizizaClient {
namespace {

using Parse::Data;
using Parse::Map;
using Event = std::shared_ptr<ZOZizizaEvent>;

constexpr double kPatience = 30;  // time limit of a call, in seconds
constexpr const char* kLeft = "Cancelled — check history for result.";
constexpr int kProtocol = 4;
constexpr CloudFuncOptions kOrdering =
    CloudFuncOptions::NoRetry | CloudFuncOptions::ExpectScriptErrors | CloudFuncOptions::SendOnce;

// Leaves out empty texts.
void Put(Map& to, const char* key, const std::string& text) {
    if (!text.empty()) to.Set(key, text);
}
void PutCommon(Map& to, const std::string& maskId, const std::string& truckName, const std::vector<std::string>& toggles,
               std::optional<float> temperature, const Bytes& reference, bool isUvComposite) {
    Put(to, "maskId", maskId);
    Put(to, "truckName", truckName);
    if (!toggles.empty()) to.Set("disabledToggles", std::vector<Data>(toggles.begin(), toggles.end()));
    if (temperature) to.Set("temperatureOverride", *temperature);
    if (!reference.empty()) to.Set("referenceImage", ToBase64(reference));
    if (isUvComposite) to.Set("referenceIsUvComposite", true);
    to.Set("supportsKtx2", true);
    to.Set("supportsKtx2Url", true);
}

void ReadEstimate(const Map& answer) {
    const std::optional<int> seconds = answer["estimatedSeconds"].To<int>();
    if (!seconds) return;
    LastEstimatedSeconds = *seconds;
    OnEstimateReceived.Raise(*seconds);
}

// Puts the picture into the file cache, and gives its event.
Task<LiveryResponse> WaitViaResultUrl(std::string eventId, std::string ktx2WaitUrl, Cancel cancel) {
    using enum MadePicture::End;
    if (eventId.empty()) co_return Error("Generation failed — missing event id.");
    if (ktx2WaitUrl.empty()) co_return Error("Generation failed — no result URL.");
    MadePicture made = co_await WaitForPicture(ktx2WaitUrl, cancel);
    switch (made.end) {
        case Made: break;
        case Refused: co_return Error("[GENERATION_FAILED] " + (made.reason.empty() ? "Generation failed." : made.reason));
        case Offline: co_return Error(std::string("[OFFLINE] ") + MadePicture::kOffline);
        case OutOfTime: co_return Error(std::string("[TIMEOUT] ") + MadePicture::kOutOfTime);
        case Cancelled: co_return Error(kLeft);
    }
    try {
        const CacheEntry entry = FileCache::Get(TierFor(eventId), CacheKeys::LiverySkinKtx2(eventId));
        // What is there stays: another server could name the paint of one's own truck.
        if (!entry.Exists()) co_await entry.WriteBytesAsync(std::move(made.ktx2));
    } catch (const std::exception& error) {
        Log::Warning(fmt::format("[ZOZizizaClient] KTX2 cache write failed: {}", error.what()));
    }
    const LiveryResponse fetched = co_await GetEvent(eventId, cancel);
    if (!fetched.Success()) co_return fetched;
    fetched.Value()->TransientKtx2Url = ktx2WaitUrl;
    Log::Info(fmt::format("[ZOZizizaClient] Wait complete — {} (attempt {})", eventId, made.attempts));
    co_return fetched;
}

Task<LiveryResponse> Order(std::string function, Map parameters, std::string about, Cancel cancel) {
    try {
        auto call = ParseUtil::CallWithin<Map>(kPatience, function, std::move(parameters), {}, kOrdering);
        // cancelled: the order goes on, but only the history will show its result
        if (co_await Quiet(Until([&call] { return call.Done(); }, cancel))) {
            std::move(call).Forget();
            co_return Error(kLeft);
        }
        const auto answer = co_await std::move(call);
        if (!answer.Success()) {
            Log::Error(fmt::format("[ZOZizizaClient] {} failed ({}): {}", function, about, ParseUtil::WhyFailed(answer)));
            co_return answer.Typeless();
        }
        ReadEstimate(answer.Value());
        const std::string id = answer.Value()["objectId"].Text(), url = answer.Value()["ktx2WaitUrl"].Text();
        Log::Info(fmt::format("[ZOZizizaClient] {} started (eventId={}, {})", function, id, about));
        co_return co_await WaitViaResultUrl(id, url, std::move(cancel));
    } catch (const std::exception& error) {
        Log::Error(fmt::format("[ZOZizizaClient] {} failed: {}", function, error.what()));
        co_return std::current_exception();
    }
}

}  // namespace

Task<LiveryResponse> CreateLivery(LiveryOrder order, Cancel cancel) {
    if (order.truckModelName.empty()) co_return Error("Truck model name is required");
    if (order.zoZizizaId.empty()) co_return Error("ZOZiziza objectId is required");
    const std::string requestId = RandomId();
    Map parameters{{"v", kProtocol},
                   {"userPrompt", order.userPrompt},
                   {"promptType", order.promptType.empty() ? "design" : order.promptType},
                   {"prefabName", order.truckModelName},
                   {"liveryObjectId", order.zoZizizaId},
                   {"uvMaskHash", order.maskId},
                   {"requestId", requestId}};
    Put(parameters, "placementKey", order.placementKey);
    if (order.truckOID > 0) parameters.Set("truckOID", order.truckOID);
    PutCommon(parameters, order.maskId, order.truckName, order.disabledToggles, order.temperatureOverride,
              order.referenceImage, order.referenceIsUvComposite);
    co_return co_await Order("AI_CreateLivery", std::move(parameters), "requestId=" + requestId, std::move(cancel));
}

Task<LiveryResponse> EditLivery(LiveryEdit edit, Cancel cancel) {
    if (edit.actions.empty()) co_return Error("At least one edit action is required");
    if (edit.liveryFileUrl.empty()) co_return Error("Original livery URL is required");
    if (edit.zoZizizaId.empty()) co_return Error("ZOZiziza objectId is required");
    if (edit.sourceEventId.empty()) co_return Error("Source event objectId is required");
    Map parameters{{"v", kProtocol},
                   {"liveryFileUrl", edit.liveryFileUrl},
                   {"liveryObjectId", edit.zoZizizaId},
                   {"uvMaskHash", edit.maskId},
                   {"sourceEventId", edit.sourceEventId},
                   {"requestId", RandomId()},
                   {"actions", std::vector<Data>(edit.actions.begin(), edit.actions.end())}};
    if (edit.disableBlending) parameters.Set("disableBlending", *edit.disableBlending);
    if (edit.blendSigma) parameters.Set("blendSigma", *edit.blendSigma);
    PutCommon(parameters, edit.maskId, edit.truckName, edit.disabledToggles, edit.temperatureOverride, edit.referenceImage,
              edit.referenceIsUvComposite);
    co_return co_await Order("AI_EditLivery", std::move(parameters), "sourceEventId=" + edit.sourceEventId,
                             std::move(cancel));
}

Task<LiveryResponse> GetEvent(std::string id, Cancel cancel) {
    if (id.empty()) co_return Error("Event objectId is required");
    const CancelSource limited({cancel}, kPatience);
    try {
        co_return co_await Parse::Query::Get<ZOZizizaEvent>(id, limited.Token());
    } catch (const Cancelled&) {
        if (cancel.Requested()) co_return std::current_exception();
        co_return Error("Timed out getting livery event " + id);
    } catch (const BackendFault& fault) {
        if (fault.Code() == Parse::Code::ObjectNotFound)
            Log::Warning(fmt::format("[ZOZizizaClient] Event {} not found (stale local reference)", id));
        else Log::Error(fmt::format("[ZOZizizaClient] Failed to get event {}: {}", id, fault.what()));
        co_return std::current_exception();
    }
}

// ---- What the backend does with a picture that is there

static Task<Response<>> Change(std::string function, Map parameters) {
    const std::string id = parameters["eventId"].Text();
    const auto answer =
        co_await ParseUtil::CallWithin<>(kPatience, function, std::move(parameters), {}, CloudFuncOptions::NoRetry);
    if (!answer.Success())
        Log::Warning(fmt::format("[ZOZizizaClient] {} failed (eventId={}): {}", function, id, ParseUtil::WhyFailed(answer)));
    co_return answer;
}

Task<bool> IsOfAnother(std::string eventId) {
    const LiveryResponse event = co_await GetEvent(std::move(eventId));
    const auto player = ParseAccountAPI::User();
    if (!event.Success() || !player) co_return false;
    const auto maker = (*event.Value())["user"].As<Parse::Record>();  // the backend tells this only to the maker
    co_return !maker || maker->Id() != player->Id();
}

Task<> RenameLivery(std::string eventId, std::string truckName) {
    if (!eventId.empty() && !co_await IsOfAnother(eventId))
        co_await Change("AI_RenameLivery", {{"eventId", eventId}, {"truckName", truckName}});
}

Task<Response<>> ArchiveLivery(std::string eventId, bool archived) {
    if (eventId.empty()) co_return Error("No eventId to archive");
    co_return co_await Change("AI_ArchiveLivery", {{"eventId", eventId}, {"archived", archived}});
}

CacheTier TierFor(std::string_view id) { return isOwned && isOwned(id) ? CacheTier::Persistent : CacheTier::Temporary; }

Task<std::optional<Parse::File>> SaveFileResilientAsync(std::string name, Bytes content, std::string type, int attempts,
                                                        int perAttemptTimeoutSeconds) {
    for (int attempt = 1; attempt <= attempts; attempt++) {
        try {
            const CancelSource limited({}, perAttemptTimeoutSeconds);
            co_return co_await Parse::Upload(name, content, type, limited.Token());
        } catch (const std::exception& error) {
            Log::Warning(fmt::format("[ZOZizizaClient] Saving {} failed (attempt {} of {}): {}", name, attempt, attempts,
                                     error.what()));
        }
        if (attempt < attempts) co_await RealSeconds(1.5 * attempt);
    }
    co_return std::nullopt;
}

}  // namespace game::ZOZizizaClient
