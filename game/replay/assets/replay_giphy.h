#pragma once

#include <string>
#include <vector>

#include "engine/render/texture.h"
#include "game/framework/core/response.h"

// Animated stickers of GIPHY, found through our server. Edits know them as "giphy:" and their id. What was found is kept.
namespace game::ReplayGiphy {

struct Sticker {
    std::string id, title;

    std::string MediaId() const { return "giphy:" + id; }
};

struct Theme {
    std::string key;
    std::vector<Sticker> stickers;  // at least one sticker
};

struct Page {
    std::vector<Sticker> stickers;
    int nextOffset = 0;
    bool hasMore = false;
};

bool RateLimited();  // true for a minute after the service has complained of too many searches; nobody searches then
engine::Task<Response<std::vector<Theme>>> Themes();
engine::Task<Response<Page>> Search(std::string query, int offset);
// The caller destroys the texture
engine::Task<Response<engine::Ref<engine::Texture>>> LoadThumb(std::string id, engine::Cancel);

}  // namespace game::ReplayGiphy
