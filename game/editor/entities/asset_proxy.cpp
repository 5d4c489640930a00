#include "game/editor/entities/asset_proxy.h"

#include "engine/assets/assets.h"
#include "engine/scene/scene_object.h"
#include "engine/types/shared.h"
#include "engine/types/type.h"

using namespace engine;

namespace VYRGames::RuntimeEditor {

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
    if (AssetSourceType() == AssetSource::Resource) return m_assetResourcePath.empty();
    return !m_assetReference || !m_assetReference->HasValidKey();
}

bool AssetProxy::HasValidAsset() const {
    return !IsEmpty() && (AssetSourceType() == AssetSource::Addressable || Assets::Load<Object>(m_assetResourcePath));
}

std::string AssetProxy::TemplatePath() const {
    if (IsEmpty()) return {};
    if (AssetSourceType() == AssetSource::Resource) return m_assetResourcePath;
    const List<std::string> paths = Addresses::Locate(m_assetReference->guid);
    return paths.empty() ? std::string() : paths.front();
}

std::string AssetProxy::ToString() const {
    if (AssetSourceType() == AssetSource::Addressable)
        return "AssetProxy (asset guid=" + (m_assetReference ? m_assetReference->guid : "null") + ")";
    return "AssetProxy (resource path=" + (IsEmpty() ? "null" : m_assetResourcePath) + ")";
}

bool AssetProxy::operator==(const AssetProxy& other) const {
    return AssetSourceType() == other.AssetSourceType() && m_assetResourcePath == other.m_assetResourcePath &&
           m_assetReference == other.m_assetReference;
}

void AssetProxy::Describe(Type<AssetProxy>& t) {
    t.Name("VYRGames.RuntimeEditor.AssetProxy").Storable();
    t.Field("m_assetSource", &AssetProxy::m_assetSource);
    t.Field("m_assetResourcePath", &AssetProxy::m_assetResourcePath);
    t.Field("m_assetReference", &AssetProxy::m_assetReference);
}

}  // namespace VYRGames::RuntimeEditor
