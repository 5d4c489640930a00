#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/texture.h"
#include "game/data/records/media.h"
#include "game/framework/core/response.h"

// Stickers and sounds that the server makes from a few words. Edits know them as "ai:" and their event id. The player's own
// are kept in the save store.
namespace game::ReplayAI {

using GameEntities::ReplayAIAsset;

enum class Kind { Sticker, Sound };

std::vector<ReplayAIAsset> History(Kind);  // finished ones, the newest first
// nothing: it belongs to another player, or doesn't exist
std::optional<ReplayAIAsset> Find(std::string_view mediaId);
engine::Task<Response<>> SyncHistory(engine::Cancel);  // adds what the player has made on other machines
engine::Task<Response<ReplayAIAsset>> Generate(Kind, std::string prompt, engine::Cancel);  // may take five minutes
// The caller destroys the texture
engine::Task<Response<engine::Ref<engine::Texture>>> LoadThumb(ReplayAIAsset, engine::Cancel);

}  // namespace game::ReplayAI
