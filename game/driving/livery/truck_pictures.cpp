#include "game/driving/livery/truck_pictures.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "game/driving/livery/livery_icons.h"
#include "game/driving/livery/snapshot_hashes.h"

using namespace engine;

namespace game::ZOZizizaClient {

static Error NotAvailable() { return Error("Pictures are not available yet"); }

Task<TruckScreenshot> CaptureTruckScreenshotAsync(Ref<Renderer>, Ref<SceneObject>) { co_return TruckScreenshot(); }
Task<Bytes> CaptureSingleViewReferenceAsync(Ref<Renderer>, Ref<SceneObject>, SingleView) { co_return Bytes(); }
Bytes PrepareReferenceImage(const Texture*, bool&) { return {}; }
Texture* CropTexture(const Texture*, Rect) { return nullptr; }
bool IsDegenerateCapture(Span, int, int) { return true; }
Task<bool> SaveLocalTruckIcon(std::string, Ref<Renderer>, Ref<SceneObject>) { co_return false; }
bool HasLocalIcon(std::string_view) { return false; }
bool HasValidLocalIcon(std::string_view) { return false; }
Ref<Texture> LoadIconFromDisk(std::string_view) { return nullptr; }
Ref<Texture> LoadHdIconFromDisk(std::string_view) { return nullptr; }
Task<Ref<Texture>> LoadIcon(std::string) { co_return nullptr; }
Task<Ref<Texture>> LoadHdIcon(std::string) { co_return nullptr; }
Task<Ref<Texture>> DownloadAndCacheIconByUrl(std::string, std::string) { co_return nullptr; }
Task<Response<>> UploadCachedIcon(std::string, std::string) { co_return NotAvailable(); }
void ReconcilePendingIconUploads() {}
std::string ComputeTruckSnapshotHash(const SceneObject*) { return {}; }
std::string ComputeTruckRewardSnapshotHash(const SceneObject*) { return {}; }
std::string ComputeLiverySourceSignature(std::string_view) { return {}; }
std::string ComputeIconGateHash(const SceneObject*, std::string_view) { return {}; }

}  // namespace game::ZOZizizaClient
