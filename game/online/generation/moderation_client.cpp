#include "game/online/generation/moderation_client.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/trim.h"
#include "game/online/backend/cloud_functions.h"

using namespace engine;

namespace game::ZOZizizaModerationClient {
namespace {

using Parse::Data;
using Parse::Map;

struct Notice {
    std::string noticeId, eventId, truckName, reason;
};

Task<Response<Map>> Call(double seconds, std::string function, Map parameters, Cancel cancel = {}) {
    return ParseUtil::CallWithin<Map>(seconds, std::move(function), std::move(parameters), std::move(cancel),
                                      CloudFuncOptions::NoRetry);
}

std::string Explain(const Notice& notice) {
    const std::string subject =
        Trim(notice.truckName).empty() ? "one of your liveries" : fmt::format("your livery \"{}\"", notice.truckName);
    const std::string_view reason =
        Trim(notice.reason).empty() ? "a take down request by the copyright owner" : std::string_view(notice.reason);
    return fmt::format(
        "We've removed infringing liveries from your online account due to a take down request by the copyright "
        "owner. This affects {}. Reason: {}.\n\nAny remaining copies on your device or save files are your "
        "responsibility.",
        subject, reason);
}

Task<> Acknowledge(Notice notice) {
    Map ids;
    if (!notice.noticeId.empty()) ids.Set("noticeId", notice.noticeId);
    if (!notice.eventId.empty()) ids.Set("eventId", notice.eventId);
    if (!ids.empty()) co_await Call(15, "AI_AcknowledgeModeration", ids);
}

LiveryRow ReadRow(const Data& row) {
    const auto text = [&](const char* key) { return Conversion::TextOf(row[key]); };
    return {text("eventId"),           text("userId"),
            text("username"),          text("truckName"),
            text("prefabName"),        text("thumbUrl"),
            text("moderationStatus"),  Conversion::AsNumber(row["playCount"]).Int(),
            text("userLiveryTruckId"), row["hasReward"].Bool()};
}

Task<LiveryPage> FetchPage(double seconds, std::string function, Map parameters, Cancel cancel) {
    const auto answer = co_await Call(seconds, function, std::move(parameters), std::move(cancel));
    LiveryPage page;
    if (!answer.Success()) {
        Log::Warning(fmt::format("[ModerationClient] {} failed: {}", function, ParseUtil::WhyFailed(answer)));
        co_return page;
    }
    for (const Data& row : answer.Value()["items"].List())
        if (row.GetKind() == Data::Kind::Map) page.Rows.push_back(ReadRow(row));
    page.HasMore = answer.Value()["hasMore"].Bool();
    co_return page;
}

}  // namespace

Task<> CheckAndShowAsync(int dialogSortingOrder) {
    const auto answer = co_await Call(15, "AI_GetUnacknowledgedModerations", {});
    for (const Data& item : answer.Value()["items"].List()) {
        const auto text = [&](const char* key) { return Conversion::TextOf(item[key]); };
        const Notice notice{text("noticeId"), text("eventId"), text("truckName"), text("moderationReason")};
        const Promise<> closed;
        DialogUtil::ShowInfoDialog(
            LanguageKey::Raw(Explain(notice)),
            [=] {
                Acknowledge(notice).Forget();
                closed.TrySet();
            },
            [=](InfoDialogBuilder& dialog) {
                if (dialogSortingOrder > 0) dialog.WithCanvasSortingOrder(dialogSortingOrder);
            });
        co_await closed;
    }
}

Task<LiveryPage> SearchAsync(LiverySearch search, Cancel cancel) {
    Map parameters{{"status", search.status.empty() ? "all" : search.status},
                   {"limit", std::clamp(search.limit, 1, 200)},
                   {"skip", std::max(search.skip, 0)}};
    if (const std::string_view query = Trim(search.query); !query.empty()) parameters.Set("query", query);
    if (!Trim(search.userId).empty()) parameters.Set("userId", search.userId);
    return FetchPage(30, "AI_ModerationSearch", std::move(parameters), std::move(cancel));
}

Task<LiveryPage> BrowseUsedLiveriesAsync(int limit, int skip, bool sample, Cancel cancel) {
    return FetchPage(
        45, "AdminBrowseUsedLiveries",
        {{"limit", std::clamp(limit, 1, 200)}, {"skip", std::max(skip, 0)}, {"excludeEdits", true}, {"sample", sample}},
        std::move(cancel));
}

Task<std::string> GetLiveryRewardAsync(std::string userLiveryTruckId, Cancel cancel) {
    if (userLiveryTruckId.empty()) co_return std::string();
    const auto answer = co_await Call(30, "AdminGetLiveryReward", {{"userLiveryTruckId", userLiveryTruckId}}, cancel);
    if (!answer.Success()) Log::Warning("[ModerationClient] Reward fetch failed: " + ParseUtil::WhyFailed(answer));
    co_return answer.Value()["rewardBlobBase64"].Text();
}

}  // namespace game::ZOZizizaModerationClient
