#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/core/task.h"
#include "game/framework/localization/language_key.h"
#include "game/online/worlds/build_world_client.h"

namespace engine {
class NetworkSession;
}

// Takes the player from the list of worlds into a world's session. The backend says whose turn it is: the first player opens
// the session, others wait until it stands, then join. All of it under one spinner; a refusal or failure ends in one dialog.
namespace game {

namespace BuildServerSession {
std::optional<std::string> TryGetWorldId(const engine::NetworkSession*);  // nothing: the session doesn't belong to a world
std::optional<std::string> WorldIdOf(std::string_view sessionName);
std::string KeyFor(const SessionClaim&, std::string_view worldId);
}  // namespace BuildServerSession

namespace BuildSessionCoordinator {

bool IsEntering();  // while it is true, a second entry does nothing

engine::Task<> JoinWorldAsync(std::string objectId, std::string password = {});
engine::Task<> EnterWorldAsync(BuildWorldJoinInfo);  // enters a world that the player has just made

bool IsNewerThanOurs(std::string_view networkVersion);
LanguageKey VersionRefusal(std::string_view networkVersion);

}  // namespace BuildSessionCoordinator
}  // namespace game
