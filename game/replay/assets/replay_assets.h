#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/texture.h"
#include "game/framework/core/response.h"
#include "game/replay/edit/replay_edit.h"

// Stickers and sounds that the server offers for replays. Edits know them as "asset:" and their id.
namespace game::ReplayAssets {

struct Asset {
    std::string id;
    std::string kind;  // "sticker" or "sound"
    std::string category, name, nameKey;
    std::string url, thumbUrl;
    int frames = 1, cols = 1, rows = 1;  // of a sticker's sheet
    float fps = 0;
    float length = 0;    // of a sound, seconds
    std::string credit;  // to be shown with the replay

    std::string MediaId() const { return "asset:" + id; }
    std::string DisplayName() const;
};

bool IsLoaded();
std::span<const Asset> Loaded();  // none before they have arrived
// Until the assets have loaded, it gives what the server said last; nullptr: there is none
const Asset* Find(std::string_view mediaId);
engine::Task<Response<>> Catalog();  // asks the server, once for all who wait. After a failure it asks again
engine::Task<Response<engine::Ref<engine::Texture>>> LoadThumb(Asset, engine::Cancel);  // the caller destroys the texture
std::vector<std::string> Credits(const ReplayEdit&);  // the authors of what the edit uses, each once

}  // namespace game::ReplayAssets
