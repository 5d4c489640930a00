#pragma once

#include <string>

#include "engine/assets/data_asset.h"
#include "game/editor/entities/asset_proxy.h"
#include "game/editor/filtering/filterable.h"
#include "game/framework/assets/resource_handle.h"
#include "game/framework/localization/language_key.h"

namespace engine {
class Texture;
}

namespace game {

// A section of the picker. In a file of its own:
//     SpawnableAssetGroup m_groupingTag=obstacles m_order=20
class SpawnableAssetGroup final : public engine::DataAsset {
public:
    std::string groupingTag;
    int32_t order = 0;  // smaller ones come first

    LanguageKey GroupName() const { return LanguageKey::FromData("group_" + groupingTag); }
    static LanguageKey DefaultGroupName() { return {"default", "Default"}; }  // for entries without a group

    static void Describe(engine::Type<SpawnableAssetGroup>&);
};

// Sorts entries without a group first, then groups by order, then by translated name.
struct SpawnableAssetGroupComparer {
    static std::strong_ordering Compare(const SpawnableAssetGroup* x, const SpawnableAssetGroup* y);
    bool operator()(const SpawnableAssetGroup* x, const SpawnableAssetGroup* y) const { return Compare(x, y) < 0; }
};

// The entry of a prop in the catalogue. In a file of its own:
//     SpawnableAssetMetadata m_assetName=Crate m_asset={m_assetResourcePath:Props/Crate} m_group=Props/Groups/obstacles
class SpawnableAssetMetadata final : public engine::DataAsset, public ICategoryFilterable, public ISearchFilterable {
public:
    AssetProxy asset;
    std::string previewImageReference;  // the address of a picture
    std::string assetName, overrideName;
    engine::Ref<SpawnableAssetGroup> group;
    bool disabled = false;  // true: the list of props for scripts leaves it out

    const std::string& DisplayName() const;
    bool IsValid() const { return asset.HasValidAsset(); }
    ResourceHandle<engine::Texture> LoadPreviewImage() const;  // an empty handle if there is no picture

    std::string Category() const override { return group ? group->groupingTag : ""; }
    std::string SearchableName() const override;
    std::string ToString() const;

    void BeforeWrite() override;

    static void Describe(engine::Type<SpawnableAssetMetadata>&);
};

}  // namespace game
