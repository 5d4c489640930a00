#pragma once

#include "game/replay/library/cloud.h"

namespace engine {
class Texture;
}

// Replays that players show around: by a code, or in the list of the best.
namespace game::ReplayLibrary {

enum class ShareResult { Shared, TermsRequired, StorageFull, LevelNotPublished };
engine::Task<Response<ShareResult>> ShareAsync(StoredReplay);  // afterwards, the stored row has its code and address
engine::Task<Response<>> AcceptTermsAsync();

engine::Task<Response<ReplayRecording::Shared>> DownloadByCodeAsync(std::string code);
engine::Task<Response<ReplayRecording::Shared>> DownloadSharedAsync(CloudResult shared);  // `shared`: an entry of the list

struct Explored {
    std::vector<CloudResult> replays = {};
    bool more = false;
};
engine::Task<Response<Explored>> ExploreAsync(std::string sort, int days, int skip);
engine::Task<Response<engine::Texture*>> FetchThumbnailAsync(std::string url);  // the caller destroys it
void LogView(std::string cloudId);
// Views of the player's own replays, by their ids on the server
engine::Task<Response<std::map<std::string, int>>> FetchViewsAsync();

}  // namespace game::ReplayLibrary
