#include "game/editor/catalog/spawnable_asset.h"

#include <fmt/format.h>

#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "game/framework/assets/assets_api.h"
#include "game/framework/localization/language.h"

using namespace engine;
using namespace VYRFramework;

namespace VYRGames::RuntimeEditor {

void SpawnableAssetGroup::Describe(Type<SpawnableAssetGroup>& t) {
    t.Name("VYRGames.RuntimeEditor.SpawnableAssetGroup").Base<DataAsset>();
    t.Field("m_groupingTag", &SpawnableAssetGroup::m_groupingTag);
    t.Field("m_order", &SpawnableAssetGroup::m_order);
}

std::strong_ordering SpawnableAssetGroupComparer::Compare(const SpawnableAssetGroup* x, const SpawnableAssetGroup* y) {
    if (!x || !y) return bool(x) <=> bool(y);
    if (x->m_order != y->m_order) return x->m_order <=> y->m_order;
    return Language::GetTranslation(x->GroupName()) <=> Language::GetTranslation(y->GroupName());
}

const std::string& SpawnableAssetMetadata::DisplayName() const {
    static const std::string missing = "Missing Name";
    return !m_overrideName.empty() ? m_overrideName : !m_assetName.empty() ? m_assetName : missing;
}

ResourceHandle<Texture> SpawnableAssetMetadata::LoadPreviewImage() const {
    if (m_previewImageReference.empty()) return {};
    return AssetsAPI::LoadAsset<Texture>(m_previewImageReference);
}

std::string SpawnableAssetMetadata::ToString() const {
    const auto orNull = [](const std::string& text) { return text.empty() ? "null" : text; };
    return fmt::format("SpawnableAssetMetadata (asset={}, asset name={}, override name={}, group={})", m_asset.ToString(),
                       orNull(m_assetName), orNull(m_overrideName), m_group ? m_group->Name() : "null");
}

void SpawnableAssetMetadata::BeforeWrite() {
    if (m_overrideName.find_first_not_of(" \t\r\n") == std::string::npos) m_overrideName.clear();
}

void SpawnableAssetMetadata::Describe(Type<SpawnableAssetMetadata>& t) {
    t.Name("VYRGames.RuntimeEditor.SpawnableAssetMetadata").Base<DataAsset>();
    t.Field("m_asset", &SpawnableAssetMetadata::m_asset);
    t.Field("m_previewImageReference", &SpawnableAssetMetadata::m_previewImageReference);
    t.Field("m_assetName", &SpawnableAssetMetadata::m_assetName);
    t.Field("m_overrideName", &SpawnableAssetMetadata::m_overrideName);
    t.Field("m_group", &SpawnableAssetMetadata::m_group);
    t.Field("m_disabled", &SpawnableAssetMetadata::m_disabled);
}

}  // namespace VYRGames::RuntimeEditor
