#include "game/editor/catalog/spawnable_asset.h"

#include <fmt/format.h>

#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "game/editor/catalog/other_names.h"
#include "game/framework/assets/assets_api.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/name_order.h"

using namespace engine;
using namespace game;

namespace game {

void SpawnableAssetGroup::Describe(Type<SpawnableAssetGroup>& t) {
    t.Name("VYRGames.RuntimeEditor.SpawnableAssetGroup").Base<DataAsset>();
    t.Field("m_groupingTag", &SpawnableAssetGroup::groupingTag);
    t.Field("m_order", &SpawnableAssetGroup::order);
}

std::strong_ordering SpawnableAssetGroupComparer::Compare(const SpawnableAssetGroup* x, const SpawnableAssetGroup* y) {
    if (!x || !y) return bool(x) <=> bool(y);
    if (x->order != y->order) return x->order <=> y->order;
    const auto place = [](const SpawnableAssetGroup& group) {
        return NameOrder(Language::GetRawTranslation(group.GroupName().Key()));
    };
    return place(*x) <=> place(*y);
}

const std::string& SpawnableAssetMetadata::DisplayName() const {
    static const std::string missing = "Missing Name";
    return !overrideName.empty() ? overrideName : !assetName.empty() ? assetName : missing;
}

ResourceHandle<Texture> SpawnableAssetMetadata::LoadPreviewImage() const {
    if (previewImageReference.empty()) return {};
    return AssetsAPI::LoadAsset<Texture>(previewImageReference);
}

// Its name together with that of its section, so that "smash" finds everything under THINGS TO SMASH.
std::string SpawnableAssetMetadata::SearchableName() const {
    const std::string section = group ? Language::GetTranslation(group->GroupName()) : "";
    return Category() + " " + section + " " + DisplayName() + OtherNames(assetName);
}

std::string SpawnableAssetMetadata::ToString() const {
    const auto orNull = [](const std::string& text) { return text.empty() ? "null" : text; };
    return fmt::format("SpawnableAssetMetadata (asset={}, asset name={}, override name={}, group={})", asset.ToString(),
                       orNull(assetName), orNull(overrideName), group ? group->Name() : "null");
}

void SpawnableAssetMetadata::BeforeWrite() {
    if (overrideName.find_first_not_of(" \t\r\n") == std::string::npos) overrideName.clear();
}

void SpawnableAssetMetadata::Describe(Type<SpawnableAssetMetadata>& t) {
    t.Name("VYRGames.RuntimeEditor.SpawnableAssetMetadata").Base<DataAsset>();
    t.Field("m_asset", &SpawnableAssetMetadata::asset);
    t.Field("m_previewImageReference", &SpawnableAssetMetadata::previewImageReference);
    t.Field("m_assetName", &SpawnableAssetMetadata::assetName);
    t.Field("m_overrideName", &SpawnableAssetMetadata::overrideName);
    t.Field("m_group", &SpawnableAssetMetadata::group);
    t.Field("m_disabled", &SpawnableAssetMetadata::disabled);
}

}  // namespace game
