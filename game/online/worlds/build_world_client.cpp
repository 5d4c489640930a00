#include "game/online/worlds/build_world_client.h"

#include <algorithm>

#include "engine/net/base64.h"
#include "engine/net/session/session.h"
#include "game/framework/util/profanity_filter.h"
#include "game/framework/util/trim.h"
#include "game/online/backend/cloud_functions.h"

using namespace engine;

namespace game {

using Parse::Data;
using Parse::Map;

static constexpr double kQuick = 20, kSlow = 30;  // time limits of calls, in seconds

static const std::string& Version() { return NetworkSession::gameVersion; }

// ---- Reading answers

static void Read(const Data& from, BuildWorldInfo& to) {
    to.objectId = from["objectId"].Text();
    to.name = LocalProfanityFilter::CleanName(from["name"].Text());  // written by a stranger, as the next ones
    to.baseLevelId = from["baseLevelId"].Text();
    to.baseLevelName = from["baseLevelName"].Text();
    to.ownerName = LocalProfanityFilter::CleanName(from["ownerName"].Text());
    to.ownerObjectId = from["ownerObjectId"].Text();
    to.screenshotUrl = from["screenshotUrl"].Text();
    to.lockedNetworkVersion = from["lockedNetworkVersion"].Text();
    to.maxPlayers = Conversion::AsNumber(from["maxPlayers"]).Int();
    to.players = Conversion::AsNumber(from["players"]).Int();
    to.revision = Conversion::AsNumber(from["revision"]).Int();
    to.hasPassword = from["hasPassword"].Bool();
    to.isBuilder = from["isBuilder"].Bool();
    to.listed = from["listed"].Bool();
    to.closed = from["closed"].Bool();
}

static std::vector<BuildWorldInfo> ReadWorlds(const Map& answer) {
    std::vector<BuildWorldInfo> worlds;
    for (const Data& one : answer["worlds"].List())
        if (!one["objectId"].Text().empty()) Read(one, worlds.emplace_back());
    return worlds;
}

static BuildWorldJoinInfo ReadJoin(const Map& answer) {
    BuildWorldJoinInfo info;
    Read(answer, info);
    info.reopened = answer["reopened"].Bool();
    for (const Data& name : answer["recycledNames"].List())
        if (!name.Text().empty()) info.recycledNames.push_back(name.Text());
    return info;
}

static BuildWorldClient::WorldSettings ReadSettings(const Map& answer) {
    return {answer["listed"].Bool(), answer["hasPassword"].Bool(), answer["name"].Text(),
            Conversion::AsNumber(answer["maxPlayers"]).Int()};
}

// ---- Refusals, for which the backend gives the text

static bool IsBan(const Response<>& failed) {
    std::string why = ParseUtil::WhyFailed(failed);
    std::ranges::transform(why, why.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; });
    return why.contains("banned from this world");
}

static std::optional<std::string> VersionLock(const Response<>& failed) {
    constexpr std::string_view kMark = "VERSION_LOCK:";
    const std::string why = ParseUtil::WhyFailed(failed);
    const std::size_t at = why.find(kMark);
    return at == std::string::npos ? std::nullopt : std::optional(std::string(Trim(why.substr(at + kMark.size()))));
}

// ---- The calls

namespace BuildWorldClient {

static std::string joinedWorld, joinedPassword;

static void AddText(Map& parameters, const char* key, const std::string& text) {
    if (!text.empty()) parameters.Set(key, text);
}

Task<Response<BuildWorldListPage>> ListAsync(std::string page, int count, Cancel cancel) {
    Map parameters;
    AddText(parameters, "pgToken", page);
    if (count > 0) parameters.Set("returnCount", count);
    co_return (co_await ParseUtil::CallWithin<Map>(kQuick, "buildworld_list_v2", parameters, cancel))
        .Cast([](const Map& answer) { return BuildWorldListPage{ReadWorlds(answer), answer["next_page"].Text()}; });
}

Task<Response<BuildWorldJoinInfo>> CreateAsync(std::string name, std::string baseLevelId, std::string password,
                                               int maxPlayers, std::string region, Cancel cancel) {
    Map parameters{{"name", name}, {"baseLevelId", baseLevelId}, {"maxPlayers", maxPlayers}};
    AddText(parameters, "password", password);
    AddText(parameters, "region", region);
    co_return (co_await ParseUtil::CallWithin<Map>(kSlow, "buildworld_create_v3", parameters, cancel)).Cast(&ReadJoin);
}

Task<Response<BuildWorldJoinInfo>> JoinAsync(std::string objectId, std::string password, Cancel cancel) {
    Map parameters{{"objectId", objectId}, {"clientNetworkVersion", Version()}};
    AddText(parameters, "password", password);
    const auto answer = co_await ParseUtil::CallWithin<Map>(kQuick, "buildworld_join_v3", parameters, cancel,
                                                            CloudFuncOptions::ExpectScriptErrors);
    if (answer.Success()) {
        joinedWorld = objectId, joinedPassword = password;
        co_return ReadJoin(answer.Value());
    }
    BuildWorldJoinInfo refused;
    if (const auto wanted = VersionLock(answer)) refused.versionMismatch = true, refused.requiredNetworkVersion = *wanted;
    else refused.banned = IsBan(answer);
    if (refused.versionMismatch || refused.banned) co_return refused;
    co_return answer.Typeless();
}

std::string PasswordFor(std::string_view worldId) { return worldId == joinedWorld ? joinedPassword : ""; }

static SessionClaim Banned() {
    SessionClaim claim;
    claim.banned = true;
    return claim;
}

Task<Response<SessionClaim>> AcquireSessionAsync(std::string objectId, bool roomGone, std::string shutOutOf, Cancel cancel) {
    const auto answer = co_await ParseUtil::CallCloudFunc<Map>(
        "buildworld_acquireSession_v2",
        {{"objectId", objectId}, {"networkVersion", Version()}, {"roomGone", roomGone}, {"shutOutOf", shutOutOf}}, cancel,
        CloudFuncOptions::RetryTransient | CloudFuncOptions::ExpectScriptErrors, {.timeout = kQuick});
    if (!answer.Success() && IsBan(answer)) co_return Banned();
    co_return answer.Cast([](const Map& claim) {
        return SessionClaim{.role = claim["role"].Text().empty() ? "wait" : claim["role"].Text(),
                            .sessionKey = claim["sessionKey"].Text(),
                            .region = claim["region"].Text(),
                            .liveNetworkVersion = claim["liveNetworkVersion"].Text(),
                            .retryMs = Conversion::AsNumber(claim["retryMs"]).Int()};
    });
}

Task<bool> MarkSessionReadyAsync(std::string objectId, std::string sessionKey, std::string region, Cancel cancel) {
    Map parameters{{"objectId", objectId}, {"sessionKey", sessionKey}, {"region", region}, {"networkVersion", Version()}};
    AddText(parameters, "password", PasswordFor(objectId));
    const auto answer = co_await ParseUtil::CallWithin<Map>(kSlow, "buildworld_markSessionReady_v2", parameters, cancel,
                                                            CloudFuncOptions::NoRetry);
    co_return answer.Value()["ok"].Bool();
}

Task<> ReleaseSessionAsync(std::string objectId, std::string sessionKey, Cancel cancel) {
    co_await ParseUtil::CallWithin<>(kSlow, "buildworld_releaseSession",
                                     {{"objectId", objectId}, {"sessionKey", sessionKey}}, cancel,
                                     CloudFuncOptions::NoRetry);
}

Task<Response<BuildWorldState>> LoadStateAsync(std::string objectId, Cancel cancel) {
    Map parameters{{"objectId", objectId}, {"additions", true}};
    AddText(parameters, "password", PasswordFor(objectId));
    co_return (co_await ParseUtil::CallCloudFunc<Map>("buildworld_loadState_v2", parameters, cancel,
                                                      CloudFuncOptions::RetryTransient, {.timeout = kQuick}))
        .Cast([](const Map& answer) {
            return BuildWorldState{.revision = Conversion::AsNumber(answer["revision"]).Int(),
                                   .restores = Conversion::AsNumber(answer["restores"]).Int(),
                                   .buildingDisabled = answer["buildingDisabled"].Bool(),
                                   .noBuildDuringEvents = answer["noBuildDuringEvents"].Bool(),
                                   .stateUrl = answer["stateUrl"].Text(),
                                   .ownerObjectId = answer["ownerObjectId"].Text(),
                                   .additions = BuildAdditions::Read(answer),
                                   .plotAssignments = answer["plotAssignments"].Map()};
        });
}

static Response<int> ReadSaved(const Response<Map>& answer) {
    if (answer.Success() && !answer.Value()["ok"].Bool()) return Error("The world was not saved");
    return answer.Cast([](const Map& saved) { return Conversion::AsNumber(saved["revision"]).Int(); });
}

Task<Response<int>> SaveStateAsync(std::string objectId, Bytes data, int revision, Map plotAssignments, Cancel cancel) {
    if (data.empty()) co_return ArgumentError("There is nothing to save", "data");
    Map parameters{{"objectId", objectId}, {"dataBytes", ToBase64(data)}, {"revision", revision}};
    if (!plotAssignments.empty()) parameters.Set("plotAssignments", std::move(plotAssignments));
    co_return ReadSaved(co_await ParseUtil::CallWithin<Map>(kSlow, "buildworld_saveState_v2", parameters, cancel));
}

Task<Response<int>> AddStateAsync(std::string objectId, Bytes data, int revision, Cancel cancel) {
    const Map parameters{{"objectId", objectId}, {"dataBytes", ToBase64(data)}, {"revision", revision}};
    co_return ReadSaved(co_await ParseUtil::CallWithin<Map>(kQuick, "buildworld_addState", parameters, cancel));
}

Task<Response<>> CloseAsync(std::string objectId, Cancel cancel) {
    return ParseUtil::CallWithin<>(kSlow, "buildworld_close", {{"objectId", objectId}}, cancel);
}

Task<Response<WorldSettings>> SetListedAsync(std::string objectId, std::optional<bool> listed, Cancel cancel) {
    Map parameters{{"objectId", objectId}};
    if (listed) parameters.Set("listed", *listed);
    co_return (co_await ParseUtil::CallWithin<Map>(kSlow, "buildworld_setListed_v2", parameters, cancel))
        .Cast(&ReadSettings);
}

Task<Response<WorldSettings>> UpdateSettingsAsync(std::string objectId, std::optional<std::string> name,
                                                  std::optional<std::string> password, std::optional<int> maxPlayers,
                                                  Cancel cancel) {
    Map parameters{{"objectId", objectId}};
    if (name) parameters.Set("name", *name);
    if (password) parameters.Set("password", *password);
    if (maxPlayers) parameters.Set("maxPlayers", *maxPlayers);
    co_return (co_await ParseUtil::CallWithin<Map>(kSlow, "buildworld_updateSettings_v2", parameters, cancel))
        .Cast(&ReadSettings);
}

Task<Response<WorldSettings>> SetOrderAsync(std::string objectId, const char* order, bool on, Cancel cancel) {
    const Map parameters{{"objectId", objectId}, {order, on}};
    co_return (co_await ParseUtil::CallWithin<Map>(kSlow, "buildworld_updateSettings_v2", parameters, cancel))
        .Cast(&ReadSettings);
}

Task<Response<>> SetScreenshotAsync(std::string objectId, Bytes jpeg, Cancel cancel) {
    if (jpeg.empty()) co_return Response<>::Failure();
    const Map parameters{{"objectId", objectId}, {"dataBytes", ToBase64(jpeg)}};
    co_return co_await ParseUtil::CallWithin<>(kSlow, "buildworld_setScreenshot", parameters, cancel);
}

}  // namespace BuildWorldClient
}  // namespace game
