#include "game/online/worlds/build_plot_client.h"

#include "engine/net/base64.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/worlds/build_world_client.h"

using namespace engine;

namespace game::BuildPlotClient {

using Parse::Data;
using Parse::Map;

static constexpr double kQuick = 20, kSlow = 30;  // time limits of calls, in seconds
static constexpr int kNotFound = 101, kForbidden = 119;

static int NumberIn(const Data& record, const char* key) { return Conversion::AsNumber(record[key]).Int(); }

template <class T> static Response<std::vector<T>> Each(const Response<Data>& answer, T (*read)(const Data&)) {
    return answer.Cast([read](const Data& records) {
        std::vector<T> all;
        for (const Data& one : records.List())
            if (one.GetKind() == Data::Kind::Map) all.push_back(read(one));
        return all;
    });
}

Task<Response<>> DefineAsync(std::string worldId, std::string plotId, Map bounds, std::optional<std::string> assigned,
                             int maxObjects, Cancel cancel) {
    Map parameters{{"worldId", worldId}, {"plotId", plotId}};
    if (!bounds.empty()) parameters.Set("bounds", std::move(bounds));
    if (assigned) parameters.Set("assignedUserObjectId", *assigned);
    if (maxObjects > 0) parameters.Set("maxObjects", maxObjects);
    co_return co_await ParseUtil::CallWithin<>(kSlow, "buildplot_define_v2", std::move(parameters), cancel);
}

static Task<Saved> Send(const char* function, std::string worldId, std::string plotId, Bytes data, int revision,
                        int objectCount, Cancel cancel) {
    using enum BuildPlotSaveStatus;
    if (data.empty()) co_return {};
    const Map parameters{{"worldId", worldId},
                         {"plotId", plotId},
                         {"dataBytes", ToBase64(data)},
                         {"revision", revision},
                         {"objectCount", objectCount}};
    const auto answer =
        co_await ParseUtil::CallWithin<Map>(kSlow, function, parameters, cancel, CloudFuncOptions::ExpectScriptErrors);
    if (!answer.Success()) {
        const BackendFault* const fault = ParseUtil::FindParseException(answer.Exception());
        const int code = fault ? int(fault->Code()) : 0;
        co_return {code == kNotFound ? NotDefined : code == kForbidden ? Forbidden : Failed, 0, answer.Exception()};
    }
    const Map& saved = answer.Value();
    if (saved["ok"].Bool()) co_return {Saved, Conversion::AsNumber(saved["revision"]).Int()};
    if (saved["overLimit"].Bool()) co_return {OverLimit};
    if (saved["stale"].Bool()) co_return {Stale, Conversion::AsNumber(saved["revision"]).Int()};
    co_return {};
}

Task<Saved> SaveAsync(std::string worldId, std::string plotId, Bytes data, int revision, int objectCount, Cancel cancel) {
    return Send("buildplot_save_v2", std::move(worldId), std::move(plotId), std::move(data), revision, objectCount, cancel);
}
Task<Saved> AddAsync(std::string worldId, std::string plotId, Bytes data, int revision, int objectCount, Cancel cancel) {
    return Send("buildplot_addState", std::move(worldId), std::move(plotId), std::move(data), revision, objectCount, cancel);
}

Task<Response<>> DeleteAsync(std::string worldId, std::string plotId, Cancel cancel) {
    return ParseUtil::CallWithin<>(kSlow, "buildplot_delete_v2", {{"worldId", worldId}, {"plotId", plotId}}, cancel);
}
Task<Response<>> RecoverAsync(std::string worldId, std::string plotId, Cancel cancel) {
    return ParseUtil::CallWithin<>(kSlow, "buildplot_recover_v2", {{"worldId", worldId}, {"plotId", plotId}}, cancel);
}

static BuildPlotState PlotIn(const Data& plot) {
    return {plot["plotId"].Text(),   plot["assignedUserObjectId"].Text(), plot["assignedUserName"].Text(),
            plot["stateUrl"].Text(), NumberIn(plot, "revision"),          BuildAdditions::Read(plot)};
}

Task<Response<std::vector<BuildPlotState>>> LoadAsync(std::string worldId, Cancel cancel) {
    Map parameters{{"worldId", worldId}, {"additions", true}};
    if (const std::string password = BuildWorldClient::PasswordFor(worldId); !password.empty())
        parameters.Set("password", password);
    co_return Each<BuildPlotState>(
        co_await ParseUtil::CallWithin<Data>(kQuick, "buildplot_load_v2", std::move(parameters), cancel), &PlotIn);
}

Task<Response<std::vector<BuildCheckpointInfo>>> WorldHistoryAsync(std::string worldId, Cancel cancel) {
    co_return Each<BuildCheckpointInfo>(
        co_await ParseUtil::CallWithin<Data>(kQuick, "buildworld_history", {{"worldId", worldId}}, cancel),
        [](const Data& one) {
            return BuildCheckpointInfo{
                one["checkpointId"].Text(), one["label"].Text(),
                one["kind"].Text(),         NumberIn(one, "frameRevision"),
                NumberIn(one, "plotCount"), DateTime::Parse(one["savedAt"].Text()).value_or(DateTime())};
        });
}

Task<Response<BuildCheckpoint>> LoadCheckpointAsync(std::string worldId, std::string checkpointId, Cancel cancel) {
    const auto answer = co_await ParseUtil::CallWithin<Data>(
        kSlow, "buildworld_loadCheckpoint", {{"worldId", worldId}, {"checkpointId", checkpointId}, {"additions", true}},
        cancel, CloudFuncOptions::ExpectScriptErrors);
    co_return answer.Cast([](const Data& state) {
        BuildCheckpoint then{.stateUrl = state["stateUrl"].Text(), .additions = BuildAdditions::Read(state)};
        for (const Data& plot : state["plots"].List()) then.plots.push_back(PlotIn(plot));
        return then;
    });
}

Task<Response<>> WorldRestoreFrameAsync(std::string worldId, std::string checkpointId, Cancel cancel) {
    return ParseUtil::CallWithin<>(kSlow, "buildworld_restore_v2",
                                   {{"worldId", worldId}, {"checkpointId", checkpointId}, {"frameOnly", true}}, cancel);
}

}  // namespace game::BuildPlotClient
