#pragma once

#include <memory>
#include <string>

#include "engine/render/texture.h"
#include "game/framework/core/response.h"
#include "game/online/generation/records.h"

// The pictures of flags, logos, posters and tyres: from the file cache, else from the backend. Whoever asks for a texture
// destroys it.
namespace game::AIGenericClient {

using TextureResponse = Response<engine::Ref<engine::Texture>>;
using EventRef = std::shared_ptr<AIGenericEvent>;

engine::Task<TextureResponse> LoadEventTexture(EventRef, engine::Cancel = {}, unsigned mipLevel = 0);
engine::Task<TextureResponse> LoadKtx2(std::string eventId, engine::Cancel = {}, unsigned mipLevel = 0,
                                       std::string directUrl = {});

// Small ones for lists. Without `allowBake` the backend is not asked to make one.
engine::Task<TextureResponse> LoadThumb(EventRef, engine::Cancel = {}, bool allowBake = true);
engine::Task<TextureResponse> LoadThumb(std::string eventId, engine::Cancel = {}, bool allowBake = true);
engine::Task<TextureResponse> LoadThumbFromFile(engine::Parse::File, std::string eventId, engine::Cancel = {});
engine::Task<TextureResponse> LoadThumbFromUrl(std::string url, std::string eventId, engine::Cancel = {});

// The id by which the server has a picture of the present player: the same as before, or a new one if it had lost the picture and
// gets this machine's copy. Empty: nobody has it any more, or the server doesn't answer.
engine::Task<std::string> BringIfLost(std::string eventId, std::string kind);

}  // namespace game::AIGenericClient
