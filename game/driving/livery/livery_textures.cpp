#include "game/driving/livery/livery_textures.h"

using namespace engine;

namespace game::ZOZizizaClient {

static Error NotAvailable() { return Error("Pictures are not available yet"); }

bool HasCachedLiveryTexture(std::string_view) { return false; }
Task<TextureRef> LoadLiveryTextureFromCache(std::string, Cancel, unsigned) { co_return nullptr; }
Task<Response<TextureRef>> LoadLiveryTexture(std::string, std::string, Cancel, unsigned) { co_return NotAvailable(); }
Task<Response<TextureRef>> LoadLiveryTexture(std::shared_ptr<ZOZizizaEvent>, Cancel, unsigned) { co_return NotAvailable(); }
Task<TextureRef> LoadLiveryKtx2(std::string, std::string, Cancel, unsigned) { co_return nullptr; }
Task<std::string> EnsureKtx2Url(std::string, Cancel, bool) { co_return std::string(); }
Task<> EnsureLiveryKtx2UrlForTruck(int, Cancel) { co_return; }
Task<TextureRef> LoadLiveryThumb(std::string, Parse::File, Cancel, bool) { co_return nullptr; }

}  // namespace game::ZOZizizaClient
