#include "game/online/generation/generic_client.h"
#include "game/online/generation/generation_config.h"
#include "game/online/generation/generic_images.h"

using namespace engine;

namespace game::AIGenericClient {

static Error NotAvailable() { return Error("Pictures are not available yet"); }

Task<Response<std::string>> Generate(GenericOrder, Cancel) { co_return NotAvailable(); }
Task<Response<std::string>> Edit(GenericOrder, Cancel) { co_return NotAvailable(); }
Task<Response<std::string>> EditOrSeed(GenericOrder, Cancel) { co_return NotAvailable(); }
Task<Response<std::shared_ptr<AIGenericEvent>>> WaitForResult(std::string, Cancel) { co_return NotAvailable(); }
std::string NormalizeMaskKey(std::string_view key) { return std::string(key); }
Task<> PrefetchGenerationConfig(bool) { co_return; }
std::optional<Placements> GetCachedPlacements(std::string_view, std::string_view) { return {}; }
Task<Response<PillGroups>> GetPills(std::string, Cancel) { co_return NotAvailable(); }
std::optional<PillGroups> TryGetPrefetchedPills(std::string_view) { return {}; }
std::optional<PillGroups> LoadCachedPills(std::string_view) { return {}; }
PillGroups ParsePillGroups(const Parse::Data&) { return {}; }
Task<TextureResponse> LoadEventTexture(EventRef, Cancel, unsigned) { co_return NotAvailable(); }
Task<TextureResponse> LoadKtx2(std::string, Cancel, unsigned, std::string) { co_return NotAvailable(); }
Task<TextureResponse> LoadThumb(EventRef, Cancel, bool) { co_return NotAvailable(); }
Task<TextureResponse> LoadThumb(std::string, Cancel, bool) { co_return NotAvailable(); }
Task<TextureResponse> LoadThumbFromFile(Parse::File, std::string, Cancel) { co_return NotAvailable(); }
Task<TextureResponse> LoadThumbFromUrl(std::string, std::string, Cancel) { co_return NotAvailable(); }

}  // namespace game::AIGenericClient
