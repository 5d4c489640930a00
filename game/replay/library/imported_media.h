#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/path.h"
#include "engine/render/texture.h"
#include "game/framework/core/response.h"
#include "game/replay/edit/replay_edit.h"
#include "game/replay/music/music_catalog.h"

// The player's own pictures and songs. An id is the hash of the chosen file, so the same file is kept once. Each is a file
// and a description beside it, which is written last: what has none is no item.
namespace game::ImportedMedia {

struct MediaInfo {
    std::string name;    // name of the file that the player chose
    std::string file;    // the file's name in the media folder; it begins with the id
    float duration = 0;  // seconds; 0: a picture
    ReplayMusicCatalog::Song analysis = {};

    static void Describe(engine::Type<MediaInfo>&);
};

engine::Path MediaFolder();
bool IsMediaId(std::string_view);
const MediaInfo* Info(std::string_view id);                  // nullptr: there is no such item
std::optional<engine::Path> MediaPath(std::string_view id);  // nothing: there is no such item, or its file is missing
std::string MediaName(std::string_view id);                  // empty: there is no such item
const ReplayMusicCatalog::Song* MediaAnalysis(std::string_view id);  // nullptr: it is no music
// For pictures. The caller destroys the texture
engine::Task<Response<engine::Ref<engine::Texture>>> LoadThumb(std::string id);
std::vector<std::string> ImageMedia();  // the newest first

// These give the new id. An animated GIF stays animated. Songs may last ten minutes at most.
engine::Task<Response<std::string>> ImportImageAsync(engine::Path);
engine::Task<Response<std::string>> ImportAudioAsync(engine::Path, std::function<void(float)> progress, engine::Cancel);

int MissingIn(const ReplayEdit&);  // how many media files of the edit are missing on this machine

// Deletes what no replay on this machine uses, nor the one that plays; also stickers and sounds of the server (AssetFiles).
Response<> CollectMedia();

}  // namespace game::ImportedMedia
