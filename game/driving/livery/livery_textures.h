#pragma once

#include <memory>
#include <string>

#include "engine/render/texture.h"
#include "game/framework/core/response.h"
#include "game/online/generation/records.h"

// Loads the paint of trucks as textures: from the file cache, else from a known address, else from the backend. The caller
// destroys the texture. Functions throw Cancelled only where it says so.
namespace game::ZOZizizaClient {

using engine::Cancel;
using engine::Task;
using TextureRef = engine::Ref<engine::Texture>;

bool HasCachedLiveryTexture(std::string_view eventObjectId);
// Also gives what another server had under this id, which the functions below don't.
Task<TextureRef> LoadLiveryTextureFromCache(std::string eventObjectId, Cancel = {}, unsigned mipLevel = 0);

// `resultFileUrl`: the address of the KTX2 file, if the caller knows it. These functions throw Cancelled.
Task<Response<TextureRef>> LoadLiveryTexture(std::string eventObjectId, std::string resultFileUrl = {}, Cancel = {},
                                             unsigned mipLevel = 0);
Task<Response<TextureRef>> LoadLiveryTexture(std::shared_ptr<ZOZizizaEvent>, Cancel = {}, unsigned mipLevel = 0);
Task<TextureRef> LoadLiveryKtx2(std::string eventObjectId, std::string ktx2Url, Cancel = {}, unsigned mipLevel = 0);

// If there is no file yet, the backend makes one. Empty: it can't.
Task<std::string> EnsureKtx2Url(std::string eventObjectId, Cancel = {}, bool rebake = false);
Task<> EnsureLiveryKtx2UrlForTruck(int truckOID, Cancel = {});  // uploads the paint if need be, so that other players see it

Task<TextureRef> LoadLiveryThumb(std::string eventObjectId, engine::Parse::File thumbFile, Cancel = {},
                                 bool allowBake = true);

}  // namespace game::ZOZizizaClient
