#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/audio/clip.h"
#include "engine/core/path.h"
#include "engine/render/texture.h"
#include "game/framework/core/response.h"

// Files of stickers and sounds, fetched once and kept in the cache: 50 MB of them, those that were used last.
namespace game::AssetFiles {

using File = engine::Task<Response<engine::Path>>;

engine::Path CacheDir();
File CachedFile(std::string name, std::string url, engine::Cancel = {});

// Like the above, for assets that an edit refers to as `media`. The file is also stored beside the player's own pictures and
// songs, as long as a replay on this machine uses it, so that films are complete even if the server is off.
File FileOf(std::string media, std::string name, std::string url, engine::Cancel);
std::optional<engine::Path> KeptFile(std::string_view media);  // nothing: the file was never downloaded

// The caller destroys the result.
engine::Task<Response<engine::Ref<engine::Texture>>> LoadTexture(File);
engine::Task<Response<engine::Ref<engine::AudioClip>>> LoadAudio(File);

}  // namespace game::AssetFiles
