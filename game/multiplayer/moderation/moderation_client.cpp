#include "game/multiplayer/moderation/moderation_client.h"

#include "engine/core/log.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/online/backend/cloud_functions.h"

using namespace engine;

namespace game::MultiplayerModerationClient {

static constexpr double kPatience = 20;  // seconds

static void LogFailure(const char* function, const Response<>& answer) {
    Log::Warning(std::string("[MultiplayerModerationClient] ") + function +
                 " failed: " + (answer.Exception() ? MessageOf(answer.Exception()) : ""));
}

static Task<bool> OkAsync(const char* function, Parse::Map parameters, Cancel cancel) {
    const Response<> answer = co_await ParseUtil::CallWithin<void>(kPatience, function, std::move(parameters), cancel);
    if (!answer.Success()) LogFailure(function, answer);
    co_return answer.Success();
}

Task<bool> BanAsync(std::string ownerObjectId, std::string userObjectId, std::string reason, int durationMinutes,
                    Cancel cancel) {
    return OkAsync("mp_ban",
                   {{"ownerObjectId", ownerObjectId},
                    {"userObjectId", userObjectId},
                    {"reason", reason},
                    {"durationMinutes", durationMinutes}},
                   cancel);
}

Task<bool> UnbanAsync(std::string ownerObjectId, std::string userObjectId, Cancel cancel) {
    return OkAsync("mp_unban", {{"ownerObjectId", ownerObjectId}, {"userObjectId", userObjectId}}, cancel);
}

Task<std::optional<std::vector<MPBanInfo>>> ListBansAsync(std::string ownerObjectId, Cancel cancel) {
    const auto answer =
        co_await ParseUtil::CallWithin<Parse::Data>(kPatience, "mp_listBans", {{"ownerObjectId", ownerObjectId}}, cancel);
    if (!answer.Success()) {
        LogFailure("mp_listBans", answer.Typeless());
        co_return std::nullopt;
    }
    std::vector<MPBanInfo> bans;
    for (const Parse::Data& entry : answer.Value().List())
        if (entry.GetKind() == Parse::Data::Kind::Map)
            bans.push_back({entry["userObjectId"].Text(), entry["username"].Text(), entry["reason"].Text(),
                            entry["bannedBy"].Text(), entry["expiresInMinutes"].Int()});
    co_return bans;
}

}  // namespace game::MultiplayerModerationClient
