#include "game/online/generation/livery_client.h"

using namespace engine;

namespace game::ZOZizizaClient {

static Error NotAvailable() { return Error("Pictures are not available yet"); }

Task<LiveryResponse> CreateLivery(LiveryOrder, Cancel) { co_return NotAvailable(); }
Task<LiveryResponse> EditLivery(LiveryEdit, Cancel) { co_return NotAvailable(); }
Task<LiveryResponse> GetEvent(std::string, Cancel) { co_return NotAvailable(); }
Task<> RenameLivery(std::string, std::string) { co_return; }
Task<Response<>> ArchiveLivery(std::string) { co_return NotAvailable(); }
CacheTier TierFor(std::string_view id) { return isOwned && isOwned(id) ? CacheTier::Persistent : CacheTier::Temporary; }
Task<std::optional<Parse::File>> SaveFileResilientAsync(std::string, Bytes, std::string, int, int) {
    co_return std::nullopt;
}

}  // namespace game::ZOZizizaClient
