#include "game/online/generation/moderation_client.h"

using namespace engine;

namespace game::ZOZizizaModerationClient {

Task<> CheckAndShowAsync(int) { co_return; }
Task<LiveryPage> SearchAsync(LiverySearch, Cancel) { co_return LiveryPage(); }
Task<LiveryPage> BrowseUsedLiveriesAsync(int, int, bool, Cancel) { co_return LiveryPage(); }
Task<std::string> GetLiveryRewardAsync(std::string, Cancel) { co_return std::string(); }

}  // namespace game::ZOZizizaModerationClient
