#pragma once

#include <string>

#include "engine/core/task.h"
#include "engine/render/texture.h"
#include "game/framework/cache/file_cache.h"

// Reads pictures in KTX2 files, which come from the generator and from other players.
namespace game {

namespace AITextureMipPolicy {
inline constinit bool GenerateMips = false;  // generated pictures get smaller levels, because the present mode wants them
}

namespace Ktx2Texture {

// Null when it is cancelled or the data is no such picture; the log says why. One is read at a time, on a worker. A level
// beyond the last stands for the last. Whoever asked destroys the texture.
engine::Task<engine::Ref<engine::Texture>> LoadAsync(engine::Bytes ktx2, std::string name, engine::Cancel = {},
                                                     unsigned mipLevel = 0,
                                                     bool mipChain = AITextureMipPolicy::GenerateMips);
engine::Task<engine::Ref<engine::Texture>> LoadAsync(CacheEntry, std::string name, engine::Cancel = {},
                                                     unsigned mipLevel = 0,
                                                     bool mipChain = AITextureMipPolicy::GenerateMips);

bool IsLikelyKtx2(engine::Span);  // checks only the first four bytes

}  // namespace Ktx2Texture
}  // namespace game
