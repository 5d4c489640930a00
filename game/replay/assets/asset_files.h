#pragma once

#include <string>

#include "engine/audio/clip.h"
#include "engine/core/path.h"
#include "engine/render/texture.h"
#include "game/framework/core/response.h"

// Files of stickers and sounds, fetched once and kept in the cache: 50 MB of them, those that were used last.
namespace game::AssetFiles {

engine::Path CacheDir();
engine::Task<Response<engine::Path>> CachedFile(std::string name, std::string url, engine::Cancel = {});

// Whoever asked destroys them.
engine::Task<Response<engine::Ref<engine::Texture>>> LoadTexture(std::string name, std::string url, engine::Cancel = {});
engine::Task<Response<engine::Ref<engine::AudioClip>>> LoadAudio(std::string name, std::string url, engine::Cancel = {});

}  // namespace game::AssetFiles
