#pragma once

#include <string>
#include <string_view>

#include "engine/core/event.h"
#include "engine/render/texture.h"
#include "game/driving/livery/truck_pictures.h"
#include "game/framework/core/response.h"

// Small pictures of trucks with generated paint. The truck's owner takes and uploads one; all others download it. The caller
// destroys the texture; null: there is none.
namespace game::ZOZizizaClient {

using engine::Ref;
using engine::Task;
using engine::Texture;

Task<bool> SaveLocalTruckIcon(std::string objectId, Ref<engine::Renderer> target, Ref<engine::SceneObject> truckRoot);
bool HasLocalIcon(std::string_view objectId);
bool HasValidLocalIcon(std::string_view objectId);  // the file can be read, and the picture isn't empty

Ref<Texture> LoadIconFromDisk(std::string_view objectId);
Ref<Texture> LoadHdIconFromDisk(std::string_view objectId);
Task<Ref<Texture>> LoadIcon(std::string objectId);
Task<Ref<Texture>> LoadHdIcon(std::string objectId);
Task<Ref<Texture>> DownloadAndCacheIconByUrl(std::string cacheKey, std::string url);

Task<Response<>> UploadCachedIcon(std::string eventObjectId, std::string snapshotHash);
void ReconcilePendingIconUploads();  // uploads icons of all the player's trucks whose newest icon the backend lacks

inline constinit engine::Event<const std::string&> OnIconChanged;  // the event's id

}  // namespace game::ZOZizizaClient
