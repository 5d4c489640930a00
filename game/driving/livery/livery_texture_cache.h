#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/core/task.h"
#include "engine/render/texture.h"

namespace game {

// Trucks that wear the same paint share its texture. It stays after the last of them, until memory is tidied up.
//     key = Key(event, level);
//     if (auto shown = TryAcquire(key)) ...
//     else: wait for TryGetPending, or BeginLoad, read, EndLoad
//     Release(key, texture), once for each that was got
namespace LiveryTextureCache {

using TextureRef = engine::Ref<engine::Texture>;

std::string Key(std::string_view eventId, unsigned mipLevel);
TextureRef TryAcquire(const std::string& key);                                     // null: the cache doesn't hold it
std::optional<engine::Promise<TextureRef>> TryGetPending(const std::string& key);  // ends with null where the load failed
void BeginLoad(const std::string& key);
TextureRef EndLoad(const std::string& key, TextureRef decoded);  // null: the load failed. Gives what the caller now holds
void Release(const std::string& key, const TextureRef&);
void TrimUnreferenced();

}  // namespace LiveryTextureCache

namespace LiveryDisplayPolicy {
bool ShowCustomLiveries();  // the backend can hide players' paint on a platform
}

}  // namespace game
