#include "game/editor/entities/asset_proxy.h"

#include "engine/assets/assets.h"
#include "engine/scene/scene_object.h"
#include "engine/types/shared.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

AssetProxy AssetProxy::FromResourcePath(std::string path) {
    if (path.empty()) throw ArgumentError("Expected non empty string.", "path");
    return {int(AssetSource::Resource), std::move(path), nullptr};
}

AssetProxy AssetProxy::FromAssetReference(std::shared_ptr<AssetReference> reference) {
    if (!reference) throw NullArgument("assetReference");
    if (!reference->HasValidKey()) throw ArgumentError("Asset not valid.", "assetReference");
    return {int(AssetSource::Addressable), {}, std::move(reference)};
}

AssetProxy AssetProxy::FromAddress(std::string_view path) {
    if (path.empty()) throw ArgumentError("Expected non empty string.", "path");
    auto reference = std::make_shared<AssetReference>();
    reference->guid = Addresses::GuidOf(path);
    return FromAssetReference(std::move(reference));
}

bool AssetProxy::IsEmpty() const {
    if (AssetSourceType() == AssetSource::Resource) return assetResourcePath.empty();
    return !assetReference || !assetReference->HasValidKey();
}

bool AssetProxy::HasValidAsset() const {
    return !IsEmpty() && (AssetSourceType() == AssetSource::Addressable || Assets::Load<Object>(assetResourcePath));
}

std::string AssetProxy::TemplatePath() const {
    if (IsEmpty()) return {};
    if (AssetSourceType() == AssetSource::Resource) return assetResourcePath;
    const List<std::string> paths = Addresses::Locate(assetReference->guid);
    return paths.empty() ? std::string() : paths.front();
}

std::string AssetProxy::ToString() const {
    if (AssetSourceType() == AssetSource::Addressable)
        return "AssetProxy (asset guid=" + (assetReference ? assetReference->guid : "null") + ")";
    return "AssetProxy (resource path=" + (IsEmpty() ? "null" : assetResourcePath) + ")";
}

bool AssetProxy::operator==(const AssetProxy& other) const {
    return AssetSourceType() == other.AssetSourceType() && assetResourcePath == other.assetResourcePath &&
           assetReference == other.assetReference;
}

void AssetProxy::Describe(Type<AssetProxy>& t) {
    t.Name("VYRGames.RuntimeEditor.AssetProxy").Storable();
    t.Field("m_assetSource", &AssetProxy::assetSource);
    t.Field("m_assetResourcePath", &AssetProxy::assetResourcePath);
    t.Field("m_assetReference", &AssetProxy::assetReference);
}

}  // namespace game
