#include "game/multiplayer/finding/session_directory.h"

#include "game/multiplayer/session/fusion_launcher.h"
#include "game/online/backend/cloud_functions.h"

using namespace engine;
using game::Response;

namespace game::SessionDirectory {
namespace {

Task<Response<Parse::Map>> Call(std::string function, Parse::Map parameters, Cancel cancel) {
    constexpr double kPatience = 10;  // seconds
    parameters.Set("appVersion", FusionLauncher::NetworkVersion());
    return ParseUtil::CallCloudFunc<Parse::Map>(std::move(function), std::move(parameters),
                                                CancelSource({cancel}, kPatience).Token());
}

Listing ReadListing(const Parse::Data& entry) {
    return {entry["sessionKey"].Text(), entry["kind"].Text(),      entry["region"].Text(),   entry["players"].Int(),
            entry["maxPlayers"].Int(),  entry["lobbyName"].Text(), entry["gameMode"].Text(), entry["levelName"].Text(),
            entry["levelId"].Text(),    entry["runMode"].Text(),   entry["maxPing"].Int(),   entry["ageMs"].Int()};
}

Snapshot ReadSnapshot(const Parse::Map& answer) {
    Snapshot snapshot;
    for (const Parse::Data& entry : answer["sessions"].List())
        if (entry.GetKind() == Parse::Data::Kind::Map) snapshot.sessions.push_back(ReadListing(entry));
    for (const auto& [region, players] : answer["playersByRegion"].Map()) snapshot.playersByRegion[region] = players.Int();
    for (const auto& [id, world] : answer["worlds"].Map())
        if (world.GetKind() == Parse::Data::Kind::Map)
            snapshot.worldsById[id] = {world["players"].Int(), world["region"].Text()};
    return snapshot;
}

}  // namespace

Task<Response<OnlineCounts>> FetchOnlineCounts(Cancel cancel) {
    co_return (co_await Call("GetOnlineCounts_v2", {}, cancel)).Cast([](const Parse::Map& answer) {
        return OnlineCounts{answer["matchmaking"].Int(), answer["lobby"].Int(), answer["freeroam"].Int(),
                            answer["menu"].Int()};
    });
}

Task<Response<Snapshot>> ListAsync(std::string excludeSessionKey, Cancel cancel) {
    Parse::Map parameters;
    if (!excludeSessionKey.empty()) parameters.Set("excludeSessionKey", excludeSessionKey);
    co_return (co_await Call("ListSessions_v2", parameters, cancel)).Cast(&ReadSnapshot);
}

Task<Response<Listing>> FindByJoinCodeAsync(std::string joinCode, Cancel cancel) {
    const Parse::Map parameters{{"joinCode", joinCode}};
    co_return (co_await Call("FindSessionByJoinCode_v2", parameters, cancel)).Cast([](const Parse::Map& answer) {
        return Listing{.sessionKey = answer["found"].Bool() ? answer["sessionKey"].Text() : "",
                       .region = answer["region"].Text(),
                       .lobbyName = answer["lobbyName"].Text()};
    });
}

}  // namespace game::SessionDirectory
