#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/bytes.h"
#include "engine/core/cancel.h"
#include "engine/net/parse/data.h"
#include "game/framework/core/response.h"
#include "game/online/worlds/build_additions.h"

// Worlds that last, as the backend keeps them. A call that failed is a failed Response, never an empty answer, and stands in
// the log.
namespace game {

struct BuildWorldInfo {
    std::string objectId, name, baseLevelId, baseLevelName, ownerName, ownerObjectId, screenshotUrl;
    std::string lockedNetworkVersion;  // only games of this version get in; empty: all
    int maxPlayers = 0, players = 0, revision = 0;
    bool hasPassword = false;            // whether this player needs a password
    bool isBuilder = false;              // whether the owner lets this player build. Older servers don't say
    bool listed = true, closed = false;  // players always see their own worlds, also unlisted and closed ones
};

struct BuildWorldListPage {
    std::vector<BuildWorldInfo> worlds;
    std::string nextPage;  // empty: this was the last page
};

// The server's answer to a player who joins a world.
struct BuildWorldJoinInfo : BuildWorldInfo {
    bool banned = false, versionMismatch = false;  // if either is true, everything else is empty
    std::string requiredNetworkVersion;
    bool reopened = false;                   // true: the player had such a world already, and gets that one
    std::vector<std::string> recycledNames;  // the player's older worlds that others no longer see listed
};

// Whose turn it is to open the session of a world.
struct SessionClaim {
    std::string role;  // "host", "join", "version" or "wait"
    std::string sessionKey, region, liveNetworkVersion;
    int retryMs = 0;
    bool banned = false;
};

struct BuildWorldState {
    int revision = 0, restores = 0;  // how often the world was put back to an older state
    bool buildingDisabled = false, noBuildDuringEvents = false;
    std::string stateUrl, ownerObjectId;
    BuildAdditions additions;
    engine::Parse::Map plotAssignments;
};

namespace BuildWorldClient {

using engine::Cancel;
using engine::Task;

struct WorldSettings {
    bool listed = false, hasPassword = false;
    std::string name;
    int maxPlayers = 0;
};

Task<Response<BuildWorldListPage>> ListAsync(std::string page = {}, int count = 0, Cancel = {});

Task<Response<BuildWorldJoinInfo>> CreateAsync(std::string name, std::string baseLevelId, std::string password = {},
                                               int maxPlayers = 16, std::string region = {}, Cancel = {});
Task<Response<BuildWorldJoinInfo>> JoinAsync(std::string objectId, std::string password = {}, Cancel = {});
std::string PasswordFor(std::string_view worldId);  // the password that the player last joined this world with

// `shutOutOf`: the session that the player was sent to last, and couldn't join. `roomGone`: because it was no longer there.
Task<Response<SessionClaim>> AcquireSessionAsync(std::string objectId, bool roomGone, std::string shutOutOf, Cancel = {});
Task<bool> MarkSessionReadyAsync(std::string objectId, std::string sessionKey, std::string region,
                                 Cancel = {});  // false: the backend didn't accept it
Task<> ReleaseSessionAsync(std::string objectId, std::string sessionKey, Cancel = {});

Task<Response<BuildWorldState>> LoadStateAsync(std::string objectId, Cancel = {});
// returns the revision that is stored now
Task<Response<int>> SaveStateAsync(std::string objectId, engine::Bytes, int revision,
                                   engine::Parse::Map plotAssignments = {}, Cancel = {});
// The same for what has changed since, in a file of its own
Task<Response<int>> AddStateAsync(std::string objectId, engine::Bytes, int revision, Cancel = {});

Task<Response<>> CloseAsync(std::string objectId, Cancel = {});
Task<Response<WorldSettings>> SetListedAsync(std::string objectId, std::optional<bool> listed,
                                             Cancel = {});  // without a value, it only asks for the present one
Task<Response<WorldSettings>> UpdateSettingsAsync(std::string objectId, std::optional<std::string> name,
                                                  std::optional<std::string> password, std::optional<int> maxPlayers,
                                                  Cancel = {});
// `order`: "buildingDisabled" or "noBuildDuringEvents". It also holds for later sessions.
Task<Response<WorldSettings>> SetOrderAsync(std::string objectId, const char* order, bool, Cancel = {});
Task<Response<>> SetScreenshotAsync(std::string objectId, engine::Bytes jpeg, Cancel = {});

}  // namespace BuildWorldClient
}  // namespace game
