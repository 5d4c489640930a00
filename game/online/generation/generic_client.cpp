#include "game/online/generation/generic_client.h"

#include <fmt/format.h>

#include <cctype>
#include <map>

#include "engine/core/log.h"
#include "engine/net/parse/query.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/framework/util/random_id.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/generation/pictures_here.h"
#include "game/online/generation/result_wait.h"

using namespace engine;

namespace game::AIGenericClient {
namespace {

using Parse::Data;

std::map<std::string, std::string> waitUrls;  // by event: from its order until somebody waits for it

Task<Response<std::string>> Dispatch(GenericOrder order, Cancel cancel) {
    if (order.targetKey.empty()) co_return Error("targetKey is required");
    if (order.promptTemplate.empty()) co_return Error("promptTemplate is required");
    Map parameters{{"v", 3},
                   {"targetKey", order.targetKey},
                   {"promptTemplate", order.promptTemplate},
                   {"userPrompt", order.userPrompt},
                   {"maskKey", order.maskKey.empty() ? "none" : NormalizeMaskKey(order.maskKey)},
                   {"outputWidth", order.outputSize.width},
                   {"outputHeight", order.outputSize.height},
                   {"requestId", RandomId()}};  // a new id each time, so that an equal order gives another picture
    if (!order.previousEventId.empty()) parameters.Set("previousEventId", order.previousEventId);
    if (!BaseKey.empty()) parameters.Set("baseKey", BaseKey);
    if (!order.editStrokes.empty())
        parameters.Set("editStrokes", std::vector<Data>(order.editStrokes.begin(), order.editStrokes.end()));
    if (!SelectedPills.empty()) parameters.Set("selectedPills", SelectedPills);
    if (!Context.empty()) parameters.Set("context", Context);
    parameters.Set("supportsKtx2", true);

    const auto answer = co_await ParseUtil::CallWithin<Map>(
        10, "AI_Generate", std::move(parameters), cancel, CloudFuncOptions::ExpectScriptErrors | CloudFuncOptions::SendOnce);
    if (!answer.Success()) co_return answer.Typeless();
    const Map& made = answer.Value();
    if (!made["success"].Bool()) {
        const std::string why = made["message"].Text();
        co_return Error(why.empty() ? "Generation failed" : why);
    }
    if (const std::optional<int> seconds = made["estimatedSeconds"].To<int>()) OnEstimateReceived.Raise(*seconds);
    std::string id = made["eventId"].Text();
    if (id.empty()) co_return Error("No eventId returned");
    if (const std::string& url = made["ktx2WaitUrl"].Text(); !url.empty()) waitUrls[id] = url;
    co_return id;
}

}  // namespace

Task<Response<std::string>> Generate(GenericOrder order, Cancel cancel) {
    order.previousEventId.clear(), order.editStrokes.clear();
    return Dispatch(std::move(order), std::move(cancel));
}
Task<Response<std::string>> Edit(GenericOrder order, Cancel cancel) {
    if (order.previousEventId.empty()) co_return Error("previousEventId is required for Edit");
    co_return co_await Dispatch(std::move(order), std::move(cancel));
}
Task<Response<std::string>> EditOrSeed(GenericOrder order, Cancel cancel) {
    return Dispatch(std::move(order), std::move(cancel));
}

Task<Response<std::shared_ptr<AIGenericEvent>>> WaitForResult(std::string eventId, Cancel cancel) {
    using enum MadePicture::End;
    if (eventId.empty()) co_return Error("eventId is required");
    const auto url = waitUrls.extract(eventId);
    if (!url) co_return Error("Generation failed — no result URL.");
    MadePicture made = co_await WaitForPicture(url.mapped(), cancel);
    switch (made.end) {
        case Made: break;
        case Refused: co_return Error(made.reason.empty() ? "Generation failed." : made.reason);
        case Offline: co_return Error(MadePicture::kOffline);
        case OutOfTime: co_return Error(MadePicture::kOutOfTime);
        case Cancelled: co_return engine::Cancelled();
    }
    try {
        const CacheEntry entry = FileCache::Get(CacheTier::Temporary, CacheKeys::AiKtx2(eventId));
        if (!entry.Exists()) co_await entry.WriteBytesAsync(std::move(made.ktx2));  // as for paint
    } catch (const std::exception& error) {
        Log::Warning(fmt::format("[AIGenericClient] KTX2 cache write failed: {}", error.what()));
    }
    try {
        auto event = co_await Parse::Query::Get<AIGenericEvent>(eventId, cancel);
        PicturesHere::Note(*event);
        co_return event;
    } catch (...) {
        co_return std::current_exception();
    }
}

// Letters and digits stay; whatever stands between them becomes one underscore.
std::string NormalizeMaskKey(std::string_view key) {
    std::string normal;
    bool isGap = false;
    for (const unsigned char c : key) {
        const bool stays = c >= 0x80 || std::isalnum(c);  // letters of other scripts too
        if (stays && isGap && !normal.empty()) normal += '_';
        isGap = !stays;
        if (stays) normal += c >= 'A' && c <= 'Z' ? char(c + 32) : char(c);
    }
    return normal;
}

}  // namespace game::AIGenericClient
